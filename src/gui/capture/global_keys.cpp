#include "gui/capture/global_keys.h"

#include <QCoreApplication>
#include <algorithm>
#include <cstdlib>
#include <memory>

#include "gui/system/x11.h"

namespace lumora::gui {
namespace {

constexpr std::uint16_t locks[] = {0, XCB_MOD_MASK_LOCK, XCB_MOD_MASK_2, XCB_MOD_MASK_LOCK | XCB_MOD_MASK_2};
constexpr std::uint16_t compared =
    XCB_MOD_MASK_SHIFT | XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1 | XCB_MOD_MASK_4;

// The whole keyboard: what each key writes, plainly and with Shift and others.
class KeyboardMap {
  public:
    explicit KeyboardMap(xcb_connection_t* connection)
        : first_(xcb_get_setup(connection)->min_keycode),
          count_(xcb_get_setup(connection)->max_keycode - first_ + 1),
          reply_(
              xcb_get_keyboard_mapping_reply(
                  connection, xcb_get_keyboard_mapping(connection, first_, static_cast<std::uint8_t>(count_)),
                  nullptr),
              &std::free) {}

    [[nodiscard]] int levels() const { return reply_ ? reply_->keysyms_per_keycode : 0; }
    [[nodiscard]] xcb_keysym_t at(int keycode, int level) const {
        const int key = keycode - first_;
        if (key < 0 || key >= count_ || level >= levels()) return 0;
        return xcb_get_keyboard_mapping_keysyms(reply_.get())[key * levels() + level];
    }
    // 0: on no key.
    [[nodiscard]] xcb_keycode_t find(xcb_keysym_t keysym) const {
        for (int level = 0; level < levels(); ++level)
            for (int keycode = first_; keycode < first_ + count_; ++keycode)
                if (at(keycode, level) == keysym) return static_cast<xcb_keycode_t>(keycode);
        return 0;
    }

  private:
    xcb_keycode_t first_;
    int count_;
    std::unique_ptr<xcb_get_keyboard_mapping_reply_t, decltype(&std::free)> reply_;
};

std::uint16_t x11_state(std::uint32_t modifiers) {
    return static_cast<std::uint16_t>((modifiers & KeyCtrl ? XCB_MOD_MASK_CONTROL : 0) |
                                      (modifiers & KeyAlt ? XCB_MOD_MASK_1 : 0) |
                                      (modifiers & KeyShift ? XCB_MOD_MASK_SHIFT : 0));
}

}  // namespace

std::uint32_t plain_keysym(std::uint8_t keycode) {
    xcb_connection_t* connection = x11_connection();
    return connection ? KeyboardMap(connection).at(keycode, 0) : 0;
}

GlobalKeys::GlobalKeys() {
    qApp->installNativeEventFilter(this);
}

GlobalKeys::~GlobalKeys() {
    let_go();
    if (qApp) qApp->removeNativeEventFilter(this);
}

bool GlobalKeys::hold(std::uint32_t modifiers, std::uint32_t vk) {
    xcb_connection_t* connection = x11_connection();
    const xcb_keycode_t keycode = connection ? KeyboardMap(connection).find(keysym_of(vk)) : 0;
    if (!keycode) return false;
    const Held key{keycode, x11_state(modifiers)};
    held_.push_back(key);
    // Caps Lock and Num Lock count as modifiers.
    for (const std::uint16_t lock : locks) {
        const auto cookie = xcb_grab_key_checked(connection, 1, x11_root(connection), key.state | lock,
                                                 keycode, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC);
        const std::unique_ptr<xcb_generic_error_t, decltype(&std::free)> error(
            xcb_request_check(connection, cookie), &std::free);
        if (!error) continue;
        for (const std::uint16_t taken : locks)
            xcb_ungrab_key(connection, keycode, x11_root(connection), key.state | taken);
        held_.pop_back();
        return false;
    }
    return true;
}

void GlobalKeys::let_go() {
    xcb_connection_t* connection = x11_connection();
    if (!connection) return;
    for (const Held& key : held_)
        for (const std::uint16_t lock : locks)
            xcb_ungrab_key(connection, key.keycode, x11_root(connection), key.state | lock);
    xcb_flush(connection);
    held_.clear();
}

bool GlobalKeys::nativeEventFilter(const QByteArray& type, void* message, qintptr*) {
    if (type != "xcb_generic_event_t") return false;
    const auto* event = static_cast<const xcb_generic_event_t*>(message);
    if ((event->response_type & 0x7f) != XCB_KEY_PRESS) return false;
    const auto* key = reinterpret_cast<const xcb_key_press_event_t*>(event);
    const bool ours = std::ranges::any_of(held_, [&](const Held& held) {
        return held.keycode == key->detail && held.state == (key->state & compared);
    });
    xcb_connection_t* connection = x11_connection();
    if (!ours || key->event != x11_root(connection)) return false;
    // Until the key is let go the keyboard would be ours alone, and no window could be given it.
    xcb_ungrab_keyboard(connection, key->time);
    xcb_flush(connection);
    QMetaObject::invokeMethod(
        qApp, [this] { on_pressed(); }, Qt::QueuedConnection);
    return true;
}

}  // namespace lumora::gui
