#include "gui/capture/step_aside.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QScreen>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <array>
#include <climits>

#include "gui/system/activation.h"

namespace lumora::gui {
namespace {

// In milliseconds. A busy desktop may be slow to take a window away, and a picture with it is wrong; what
// moves behind it, such as a film, never stands still.
constexpr int look_interval = 15, longest_wait = 150, longest_wait_to_go = 1000;

bool belongs_to_editor(const QWidget& window) {
    return window.isVisible() && !window.windowFlags().testFlag(Qt::X11BypassWindowManagerHint) &&
           !window.isMinimized() && (window.windowType() == Qt::Window || window.windowType() == Qt::Dialog);
}

// Other programs have to draw what the window had covered, and a desktop may fade it out: looks at
// that part of the screen until the window is gone from it and it stands still.
class ScreenWatch : public QObject {
  public:
    ScreenWatch(QWidget& window, std::function<void()> then)
        : screen_(window.screen()),
          area_(window.geometry() & screen_->geometry()),
          then_(std::move(then)),
          last_(look()) {
        for (int i = 0; i < line_count; ++i)
            window_[i] = in_one_format(window.grab(line(i).translated(-window.geometry().topLeft())));
        seen_before_ = seen_of_window();
        // Behind another window a few pixels are alike by chance.
        if (seen_before_ < line_count * last_[0].width() / 64) seen_before_ = INT_MAX;
        clock_.start();
        connect(&timer_, &QTimer::timeout, this, [this] { check(); });
    }
    void start() { timer_.start(look_interval); }

  private:
    // A few lines across it say as much as the whole, in a fraction of the time.
    static constexpr int line_count = 4;
    using Lines = std::array<QImage, line_count>;

    [[nodiscard]] static QImage in_one_format(const QPixmap& picture) {
        QImage image = picture.toImage().convertToFormat(QImage::Format_RGB32);
        image.setDevicePixelRatio(1);
        return image;
    }
    [[nodiscard]] QRect line(int i) const {
        return {area_.x(), area_.y() + (2 * i + 1) * area_.height() / (2 * line_count), area_.width(), 2};
    }
    [[nodiscard]] Lines look() const {
        Lines lines;
        for (int i = 0; i < line_count; ++i) {
            const QRect place = line(i).translated(-screen_->geometry().topLeft());
            lines[i] =
                in_one_format(screen_->grabWindow(0, place.x(), place.y(), place.width(), place.height()));
        }
        return lines;
    }

    // In pixels. None are seen of a window that lies behind another.
    [[nodiscard]] int seen_of_window() const {
        int seen = 0;
        for (int i = 0; i < line_count; ++i) {
            const auto* own = reinterpret_cast<const QRgb*>(window_[i].constScanLine(0));
            const auto* shown = reinterpret_cast<const QRgb*>(last_[i].constScanLine(0));
            const int width = std::min(window_[i].width(), last_[i].width());
            for (int x = 0; x < width; ++x) seen += own[x] == shown[x];
        }
        return seen;
    }

    void check() {
        Lines now = look();
        const bool stands_still = now == last_;
        last_ = std::move(now);
        const bool is_gone = seen_of_window() <= seen_before_ / 2;
        if (!(is_gone && stands_still) && clock_.elapsed() < (is_gone ? longest_wait : longest_wait_to_go))
            return;
        timer_.stop();
        then_();
        deleteLater();
    }

    QScreen* screen_;
    QRect area_;
    std::function<void()> then_;
    Lines last_, window_;
    int seen_before_ = 0;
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
    auto* watch = new ScreenWatch(*largest, std::move(then));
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
