#pragma once

#include <QImage>
#include <QPainter>
#include <QRegion>
#include <optional>
#include <vector>

#include "gui/capture/desktop_picture.h"

namespace lumora::gui {

// What the overlay shows over the frozen desktop. Places are in pixels of the desktop's picture.
struct OverlayView {
    std::optional<QRect> region;
    QImage content;                   // of the region, with what was drawn; null: the desktop as it was
    std::vector<QRectF> doubts;       // words that the reading is unsure of
    std::optional<QPoint> magnified;  // the pixel under the pointer, while edges are being chosen
};

// What has to be painted anew on a screen, in its widget units, when `before` becomes `after`.
[[nodiscard]] QRegion changed_area(const OverlayView& before, const OverlayView& after,
                                   const ScreenPart& part);

void paint_overlay(QPainter& painter, const DesktopPicture& desktop, const OverlayView& view,
                   const ScreenPart& part);

}  // namespace lumora::gui
