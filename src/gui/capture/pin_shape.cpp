#include "gui/capture/pin_shape.h"

#include <algorithm>
#include <cmath>

namespace lumora::gui {
namespace {

constexpr QSize least_size(48, 32), largest_size(3840, 2160);
constexpr double least_zoom = 0.2, largest_zoom = 6, zoom_step = 1.12;

int rounded(double value) {
    return static_cast<int>(std::lround(std::clamp(value, -1e6, 1e6)));
}

}  // namespace

QSize PinShape::zoomed() const {
    return QSize(rounded(picture_.width() * zoom_), rounded(picture_.height() * zoom_))
        .expandedTo(least_size);
}

QSize PinShape::size() const {
    if (!collapsed_) return expanded_;
    const double width_scale = std::clamp(density_, 1.0, 1.35), height_scale = std::clamp(density_, 1.0, 1.5);
    return {rounded(224 * width_scale), std::clamp(rounded(22 * height_scale) + 8, 28, 42)};
}

void PinShape::reset() {
    collapsed_ = false;
    zoom_ = 1;
    expanded_ = zoomed();
}

void PinShape::toggle_collapsed() {
    collapsed_ = !collapsed_;
}

void PinShape::zoom(double notches) {
    if (collapsed_) return;
    // A window far beyond the screen would only take memory.
    const double fitting = std::min(largest_size.width() / std::max(1.0, picture_.width() * 1.0),
                                    largest_size.height() / std::max(1.0, picture_.height() * 1.0));
    const double largest = std::clamp(std::max(1.0, fitting), least_zoom, largest_zoom);
    zoom_ = std::clamp(zoom_ * std::pow(zoom_step, notches), least_zoom, largest);
    expanded_ = zoomed();
}

void PinShape::take_size(QSize size) {
    if (collapsed_) return;
    expanded_ = size;
    zoom_ = std::clamp(size.width() / std::max(1.0, picture_.width() * 1.0), 0.15, largest_zoom);
}

QRect PinShape::fit(QRect frame, Qt::Edges dragged) const {
    const double ratio = std::max(picture_.width(), 1) / static_cast<double>(std::max(picture_.height(), 1));
    const int least_width = std::clamp(picture_.width(), 48, 96);
    const int least_height = std::clamp(picture_.height(), 32, 64);
    int width = 0, height = 0;
    if (dragged & (Qt::LeftEdge | Qt::RightEdge)) {
        width = std::clamp(frame.width(), least_width, largest_size.width());
        height = rounded(width / ratio);
        if (height < least_height || height > largest_size.height()) {
            height = std::clamp(height, least_height, largest_size.height());
            width = rounded(height * ratio);
        }
    } else {
        height = std::clamp(frame.height(), least_height, largest_size.height());
        width = rounded(height * ratio);
        if (width < least_width || width > largest_size.width()) {
            width = std::clamp(width, least_width, largest_size.width());
            height = rounded(width / ratio);
        }
    }
    const int right = frame.x() + frame.width(), bottom = frame.y() + frame.height();
    return {dragged & Qt::LeftEdge ? right - width : frame.x(),
            dragged & Qt::TopEdge ? bottom - height : frame.y(), width, height};
}

Qt::Edges PinShape::edges_at(QPoint point) const {
    const QSize all = size();
    if (collapsed_ || all.width() < 64 || all.height() < 48) return {};
    const double scale = std::clamp(density_, 1.0, 1.5);
    const int edge = rounded(7 * scale), corner = rounded(13 * scale);
    const auto near = [&](int reach) {
        Qt::Edges edges;
        if (point.x() < reach) edges |= Qt::LeftEdge;
        if (point.x() >= all.width() - reach) edges |= Qt::RightEdge;
        if (point.y() < reach) edges |= Qt::TopEdge;
        if (point.y() >= all.height() - reach) edges |= Qt::BottomEdge;
        return edges;
    };
    return near(edge) ? near(corner) : Qt::Edges();
}

QRect PinShape::button(int from_right) const {
    const QSize all = size();
    const int wanted = rounded(22 * std::clamp(density_, 1.0, 1.5));
    const int side = std::min(wanted, std::max(std::min(all.height() - 8, (all.width() - 14) / 2), 14));
    return {all.width() - (from_right + 1) * (side + 4), 4, side, side};
}

}  // namespace lumora::gui
