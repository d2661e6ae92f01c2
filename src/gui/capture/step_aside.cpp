#include "gui/capture/step_aside.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QScreen>
#include <QTimer>
#include <QWindow>
#include <array>

#include "gui/system/activation.h"

namespace lumora::gui {
namespace {

constexpr int look_interval = 15, longest_wait = 150;  // milliseconds

bool belongs_to_editor(const QWidget& window) {
    return window.isVisible() && !window.windowFlags().testFlag(Qt::X11BypassWindowManagerHint) &&
           !window.isMinimized() && (window.windowType() == Qt::Window || window.windowType() == Qt::Dialog);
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
    // A few lines across it say as much as the whole, in a fraction of the time.
    [[nodiscard]] std::array<QImage, 4> look() const {
        const QPoint corner = area_.topLeft() - screen_->geometry().topLeft();
        std::array<QImage, 4> lines;
        for (int i = 0; i < 4; ++i)
            lines[i] = screen_
                           ->grabWindow(0, corner.x(), corner.y() + (2 * i + 1) * area_.height() / 8,
                                        area_.width(), 2)
                           .toImage();
        return lines;
    }

    void check() {
        auto now = look();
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
    std::array<QImage, 4> before_, last_;
    bool changed_ = false;
    QElapsedTimer clock_;
    QTimer timer_;
};

}  // namespace

void StepAside::begin(std::function<void()> then) {
    hidden_.clear();
    had_focus_ = QApplication::activeWindow();
    other_in_front_ = had_focus_ ? 0 : window_in_front();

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
        window->setWindowOpacity(0);  // where hidden windows fade out, it is not seen
        window->hide();               // minimised ones would fly over the screen
    }
    watch->start();
}

void StepAside::end(bool to_editor) {
    for (const auto& window : hidden_) {
        if (!window) continue;
        window->setWindowOpacity(1);
        // Said again, or the toolkit and the desktop look for a new place.
        window->setAttribute(Qt::WA_Moved);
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
