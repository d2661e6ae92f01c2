#include "gui/capture/step_aside.h"

#include <xcb/xcb.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QScreen>
#include <QTimer>
#include <QWindow>
#include <cstdlib>
#include <memory>

#include "gui/system/activation.h"

namespace lumora::gui {
namespace {

constexpr int look_interval = 15, longest_wait = 150;  // milliseconds

template <typename Reply>
using Owned = std::unique_ptr<Reply, decltype(&std::free)>;

xcb_connection_t* x11() {
    const auto* application = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return application ? application->connection() : nullptr;
}

// A compositing desktop draws a clear window as if it were not there, without the user's other windows
// moving up.
bool is_composited(xcb_connection_t* connection) {
    constexpr std::string_view name = "_NET_WM_CM_S0";
    const Owned<xcb_intern_atom_reply_t> atom(
        xcb_intern_atom_reply(connection, xcb_intern_atom(connection, 1, name.size(), name.data()), nullptr),
        &std::free);
    if (!atom || !atom->atom) return false;
    const Owned<xcb_get_selection_owner_reply_t> owner(
        xcb_get_selection_owner_reply(connection, xcb_get_selection_owner(connection, atom->atom), nullptr),
        &std::free);
    return owner && owner->owner;
}

bool belongs_to_editor(const QWidget& window) {
    return window.isVisible() && !window.windowFlags().testFlag(Qt::X11BypassWindowManagerHint) &&
           !window.isMinimized() && window.windowOpacity() > 0 &&
           (window.windowType() == Qt::Window || window.windowType() == Qt::Dialog);
}

// Other programs have to draw what the windows had covered, and a desktop may fade them out: looks at
// that part of the screen until it stands still.
class ScreenWatch : public QObject {
  public:
    ScreenWatch(QScreen* screen, QRect area, std::function<void()> then)
        : screen_(screen), area_(area), then_(std::move(then)), before_(look()) {
        clock_.start();
        connect(&timer_, &QTimer::timeout, this, [this] { check(); });
    }
    void start() { timer_.start(look_interval); }

  private:
    [[nodiscard]] QImage look() const {
        const QPoint corner = area_.topLeft() - screen_->geometry().topLeft();
        return screen_->grabWindow(0, corner.x(), corner.y(), area_.width(), area_.height()).toImage();
    }

    void check() {
        QImage now = look();
        const bool stands_still = changed_ && now == last_;
        changed_ |= now != before_;
        last_ = std::move(now);
        if (!stands_still && clock_.elapsed() < longest_wait) return;
        timer_.stop();
        then_();
        deleteLater();
    }

    QScreen* screen_;
    QRect area_;
    std::function<void()> then_;
    QImage before_, last_;
    bool changed_ = false;
    QElapsedTimer clock_;
    QTimer timer_;
};

}  // namespace

void StepAside::begin(std::function<void()> then) {
    hidden_.clear();
    had_focus_ = QApplication::activeWindow();
    other_in_front_ = had_focus_ ? 0 : window_in_front();
    xcb_connection_t* connection = x11();
    clear_ = connection && is_composited(connection);

    QWidget* largest = nullptr;
    const auto area_of = [](const QWidget& w) {
        return w.frameGeometry().width() * w.frameGeometry().height();
    };
    for (QWidget* window : QApplication::topLevelWidgets()) {
        if (!belongs_to_editor(*window)) continue;
        hidden_.emplace_back(window);
        if (!largest || area_of(*window) > area_of(*largest)) largest = window;
    }
    if (!largest) return then();
    auto* watch = new ScreenWatch(largest->screen(), largest->frameGeometry() & largest->screen()->geometry(),
                                  std::move(then));
    for (const auto& window : hidden_) {
        if (clear_)
            window->setWindowOpacity(0);
        else
            window->hide();  // minimised windows fly over the screen on some desktops
    }
    watch->start();
}

void StepAside::end(bool to_editor) {
    for (const auto& window : hidden_) {
        if (!window) continue;
        if (clear_) {
            window->setWindowOpacity(1);
            continue;
        }
        // Said again, or the desktop looks for a new place.
        window->windowHandle()->setPosition(window->geometry().topLeft());
        window->setAttribute(Qt::WA_ShowWithoutActivating, other_in_front_ != 0);
        window->show();
        window->setAttribute(Qt::WA_ShowWithoutActivating, false);
    }
    hidden_.clear();
    if (had_focus_)
        bring_to_front(*had_focus_, {});
    else if (other_in_front_ && !to_editor)
        bring_to_front(other_in_front_);
}

}  // namespace lumora::gui
