#pragma once

#include <QImage>
#include <QTransform>
#include <map>
#include <utility>

#include "gui/state/page_overlays.h"

class QPainter;

namespace lumora::gui {

// Draws what lies over a page as the PDF will show it, but for covered areas.
class OverlayPainter {
  public:
    // `to_screen` leads from fractions of the page; `size` is that of the page in points.
    struct Sheet {
        QTransform to_screen;
        QSizeF size;
    };

    void paint_marks(QPainter& painter, const Sheet& sheet, const std::vector<TextMark>& marks);
    void paint_signatures(QPainter& painter, const Sheet& sheet, std::uint64_t document_id,
                          const std::vector<SignaturePlacement>& signatures);

    // `index`: the place of the page in the document.
    void paint_decorations(QPainter& painter, const Sheet& sheet, const Arrangement& document,
                           std::size_t index);

  private:
    [[nodiscard]] QImage picture_of(std::uint64_t document_id, const SignaturePlacement& signature,
                                    QSize pixels, float pixels_per_point);

    struct Picture {
        QImage stored;  // null for a drawn one
        QImage shown;   // as large as it was last drawn
    };
    std::map<std::pair<std::uint64_t, std::uint64_t>, Picture> pictures_;  // by document and overlay
};

}  // namespace lumora::gui
