#pragma once

#include <QAbstractNativeEventFilter>
#include <cstdint>
#include <functional>
#include <vector>

#include "gui/capture/capture_key.h"

namespace lumora::gui {

// What a key of the keyboard writes without Shift: its keysym, or 0.
[[nodiscard]] std::uint32_t plain_keysym(std::uint8_t keycode);

// Keys that reach this program whichever window has the keyboard. X11 only: there a key belongs to the
// first program that asks for it.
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
        std::uint8_t keycode;
        std::uint16_t state;  // without the locks
    };
    std::vector<Held> held_;
};

}  // namespace lumora::gui
