#include "gui/capture/global_keys.h"

#include <QCoreApplication>
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string_view>

#include "gui/system/x11.h"

namespace lumora::gui {
namespace {

constexpr std::uint16_t locks[] = {0, XCB_MOD_MASK_LOCK, XCB_MOD_MASK_2, XCB_MOD_MASK_LOCK | XCB_MOD_MASK_2};
constexpr std::uint16_t compared =
    XCB_MOD_MASK_SHIFT | XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1 | XCB_MOD_MASK_4;

// What the server's keyboard extension (XKEYBOARD) tells, as far as it matters here.
struct KeyboardEvent {
    enum Kind : std::uint8_t { NewKeyboard, NewMap, NewState };
    std::uint8_t event;
    Kind kind;
    std::uint16_t sequence;
    std::uint32_t time;
    std::uint8_t device;
    std::uint8_t modifiers[4];
    std::uint8_t layout;  // of NewState, which also tells of modifiers
};

template <typename Reply>
using XcbReply = std::unique_ptr<Reply, decltype(&std::free)>;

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
              &std::free) {
        const XcbReply<xcb_query_pointer_reply_t> state(
            xcb_query_pointer_reply(connection, xcb_query_pointer(connection, x11_root(connection)), nullptr),
            &std::free);
        if (state) layout_ = state->mask >> 13 & 3;
    }

    [[nodiscard]] int layout() const { return layout_; }  // which of the user's is chosen

    [[nodiscard]] std::optional<std::uint32_t> key_at(int keycode) const {
        for (const int column : {plain(), 0, 2})
            if (const auto key = key_of(at(keycode, column))) return key;
        return std::nullopt;
    }

    // In the chosen layout, or else in any. 0: on no key.
    [[nodiscard]] xcb_keycode_t find(xcb_keysym_t keysym) const {
        for (int column = -1; column < columns(); ++column)
            for (int keycode = first_; keycode < first_ + count_; ++keycode)
                if (at(keycode, column < 0 ? plain() : column) == keysym)
                    return static_cast<xcb_keycode_t>(keycode);
        return 0;
    }

  private:
    // Columns: the first layout without and with Shift, then the second one. Of others they tell little.
    [[nodiscard]] int plain() const { return layout_ == 1 ? 2 : 0; }
    [[nodiscard]] int columns() const { return reply_ ? reply_->keysyms_per_keycode : 0; }
    [[nodiscard]] xcb_keysym_t at(int keycode, int column) const {
        const int key = keycode - first_;
        if (key < 0 || key >= count_ || column >= columns()) return 0;
        return xcb_get_keyboard_mapping_keysyms(reply_.get())[key * columns() + column];
    }

    xcb_keycode_t first_;
    int count_;
    XcbReply<xcb_get_keyboard_mapping_reply_t> reply_;
    int layout_ = 0;
};

std::uint16_t x11_state(std::uint32_t modifiers) {
    return static_cast<std::uint16_t>((modifiers & KeyCtrl ? XCB_MOD_MASK_CONTROL : 0) |
                                      (modifiers & KeyAlt ? XCB_MOD_MASK_1 : 0) |
                                      (modifiers & KeyShift ? XCB_MOD_MASK_SHIFT : 0));
}

}  // namespace

std::optional<std::uint32_t> key_at(std::uint8_t keycode) {
    xcb_connection_t* connection = x11_connection();
    return connection ? KeyboardMap(connection).key_at(keycode) : std::nullopt;
}

GlobalKeys::GlobalKeys() {
    qApp->installNativeEventFilter(this);
    xcb_connection_t* connection = x11_connection();
    if (!connection) return;
    constexpr std::string_view name = "XKEYBOARD";
    const XcbReply<xcb_query_extension_reply_t> extension(
        xcb_query_extension_reply(connection, xcb_query_extension(connection, name.size(), name.data()),
                                  nullptr),
        &std::free);
    if (extension && extension->present) keyboard_event_ = extension->first_event;
}

GlobalKeys::~GlobalKeys() {
    let_go();
    if (qApp) qApp->removeNativeEventFilter(this);
}

bool GlobalKeys::hold(std::uint32_t modifiers, std::uint32_t vk) {
    xcb_connection_t* connection = x11_connection();
    const std::uint32_t keysym = keysym_of(vk);
    if (!connection) return false;
    const KeyboardMap keyboard(connection);
    layout_ = keyboard.layout();
    const xcb_keycode_t keycode = keyboard.find(keysym);
    if (!keycode) return false;
    const Held key{keysym, x11_state(modifiers), keycode};
    if (!grab(key)) return false;
    held_.push_back(key);
    return true;
}

bool GlobalKeys::grab(const Held& key) {
    xcb_connection_t* connection = x11_connection();
    // Caps Lock and Num Lock count as modifiers.
    for (const std::uint16_t lock : locks) {
        const auto cookie = xcb_grab_key_checked(connection, 1, x11_root(connection), key.state | lock,
                                                 key.keycode, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC);
        if (const XcbReply<xcb_generic_error_t> error(xcb_request_check(connection, cookie), &std::free);
            !error)
            continue;
        release(key);
        return false;
    }
    return true;
}

void GlobalKeys::release(const Held& key) {
    xcb_connection_t* connection = x11_connection();
    for (const std::uint16_t lock : locks)
        xcb_ungrab_key(connection, key.keycode, x11_root(connection), key.state | lock);
    xcb_flush(connection);
}

void GlobalKeys::let_go() {
    if (x11_connection()) std::ranges::for_each(held_, release);
    held_.clear();
}

// A key that the new layout has nowhere, or where another program holds it, stays where it was.
void GlobalKeys::follow_layout() {
    const KeyboardMap keyboard(x11_connection());
    layout_ = keyboard.layout();
    for (Held& key : held_) {
        Held moved = key;
        moved.keycode = keyboard.find(key.keysym);
        if (!moved.keycode || moved.keycode == key.keycode || !grab(moved)) continue;
        release(key);
        key = moved;
    }
}

bool GlobalKeys::nativeEventFilter(const QByteArray& type, void* message, qintptr*) {
    if (type != "xcb_generic_event_t") return false;
    const auto* event = static_cast<const xcb_generic_event_t*>(message);
    const int number = event->response_type & 0x7f;
    if (keyboard_event_ && number == keyboard_event_) {
        const auto* news = reinterpret_cast<const KeyboardEvent*>(event);
        if (news->kind > KeyboardEvent::NewState) return false;
        if (news->kind != KeyboardEvent::NewState || news->layout != layout_) follow_layout();
        return false;
    }
    if (number != XCB_KEY_PRESS) return false;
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
