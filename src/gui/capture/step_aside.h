#pragma once

#include <QPointer>
#include <QWidget>
#include <cstdint>
#include <functional>
#include <vector>

namespace lumora::gui {

// Takes this program's windows off the screen so that a picture of it shows what lies behind, and puts
// everything back: the windows, and the keyboard to the program that the user was in. What was pinned
// to the screen stays.
class StepAside {
  public:
    // `then` runs once the screen has been drawn without the windows: at once when there were none.
    void begin(std::function<void()> then);

    // `to_editor`: the user goes on in the editor even if another program had the keyboard before.
    void end(bool to_editor);

  private:
    std::vector<QPointer<QWidget>> hidden_;
    QPointer<QWidget> had_focus_;
    std::uint32_t other_in_front_ = 0;
};

}  // namespace lumora::gui
