#pragma once

#include <array>
#include <string>
#include <vector>

#include "base/geometry.h"
#include "store/overlays.h"

// Stamps that are drawn from strokes: on a screen and in a PDF they have the same shape. The label
// of a date frame is not drawn here.
namespace lumora::pdf_ops {

using StrokeList = std::vector<std::vector<std::array<float, 2>>>;

// The strokes of one pen with round ends; their points are shares of the stamp's sides, from its upper left
// corner. A stroke of one point is a dot.
struct StampStrokes {
    StrokeList strokes;
    float pen = 0;  // its width, in the unit of the side given
    RgbColor color;
};

// Where pens end to be visible.
struct ThinnestPen {
    float freehand = 0;
    float fixed = 0;
};
inline constexpr ThinnestPen thinnest_in_pdf{1.2f, 0.8f};  // points

[[nodiscard]] StampStrokes strokes_of(const VectorStampKind& stamp, float smaller_side,
                                      const ThinnestPen& thinnest);

// Appends the operations that draw the stamp into `box`, which is given in points of the page's
// user space: (x0, y0) is its lower left corner. The graphics state stays as it was.
void build_vector_stamp_ops(const VectorStampKind& stamp, const Box& box, std::string& content);

// In which size the label of a date frame fits into it. All in points; `width_per_size`: of the label by its
// size.
[[nodiscard]] float date_label_size(float frame_width, float frame_height, float width_per_size);

}  // namespace lumora::pdf_ops
