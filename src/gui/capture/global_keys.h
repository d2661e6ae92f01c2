#pragma once

#include <QAbstractNativeEventFilter>
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "gui/capture/capture_key.h"

namespace lumora::gui {

// What stands on a key of the keyboard in the layout that is chosen now, or else in another one of the
// user's, as far as it can take pictures.
[[nodiscard]] std::optional<std::uint32_t> key_at(std::uint8_t keycode);

// Keys that reach this program whichever window has the keyboard, also after another layout was chosen. X11
// only: there a key belongs to the first program that asks for it.
class GlobalKeys : public QAbstractNativeEventFilter {
  public:
    GlobalKeys();
    ~GlobalKeys() override;

    std::function<void()> on_pressed = [] {};

    [[nodiscard]] bool hold(std::uint32_t modifiers, std::uint32_t vk);  // false: another program has it
    void let_go();                                                       // of all

    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;

  private:
    struct Held {
        std::uint32_t keysym;
        std::uint16_t state;  // without the locks
        std::uint8_t keycode;
    };
    [[nodiscard]] static bool grab(const Held& key);
    static void release(const Held& key);
    void follow_layout();

    std::vector<Held> held_;
    std::uint8_t keyboard_event_ = 0;  // the number of events that tell of the keyboard; 0: there are none
    int layout_ = 0;                   // the one that the keys were found in
};

}  // namespace lumora::gui
