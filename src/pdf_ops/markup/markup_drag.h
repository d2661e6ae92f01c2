#pragma once

#include <variant>
#include <vector>

#include "base/geometry.h"
#include "pdf_ops/markup/snapping.h"
#include "store/capture_annotations.h"

// Marks drawn on a captured picture, in its pixels.
namespace lumora::pdf_ops {

// What a drag stands for: nothing when it is shorter than 3 pixels, the words that it covers, or a line.
struct MarkupLine {
    Point start;
    Point end;
    bool operator==(const MarkupLine&) const = default;
};
using MarkupDrag = std::variant<std::monostate, MarkupLine, std::vector<Box>>;

// `picture` is where the picture lies in the coordinates of the drag. Without words near it, a drag
// that is nearly level or upright becomes so. `free` keeps it as drawn.
[[nodiscard]] MarkupDrag straighten_markup_drag(const PageWords& words, Point start, Point end,
                                                const Box& picture, bool free);

// A highlight along a line is cut at the upper and lower edge of the picture. Don't pass an empty drag.
[[nodiscard]] CaptureAnnotation build_markup_annotation(const MarkupDrag& drag, TextMarkKind kind,
                                                        RgbColor color, float stroke_width,
                                                        const Box& picture);

}  // namespace lumora::pdf_ops
