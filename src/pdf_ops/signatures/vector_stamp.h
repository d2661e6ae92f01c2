#pragma once

#include <cstdint>
#include <string>

#include "base/geometry.h"
#include "base/image.h"
#include "store/overlays.h"

// Stamps that are drawn from strokes: on a screen and in a PDF they have the same shape. The label
// of a date frame is not drawn here.
namespace lumora::pdf_ops {

// The stamp fills the whole picture; its ground is clear. Sides below 24 pixels become 24. Empty
// only when the picture would be too large. With `pixels_per_point` the strokes are as wide as in a PDF,
// else never too thin for a screen.
[[nodiscard]] RgbaImage render_vector_signature(const VectorStampKind& stamp, std::uint32_t width,
                                                std::uint32_t height, float pixels_per_point = 0);

// Appends the operations that draw the stamp into `box`, which is given in points of the page's
// user space: (x0, y0) is its lower left corner. The graphics state stays as it was.
void build_vector_stamp_ops(const VectorStampKind& stamp, const Box& box, std::string& content);

// In which size the label of a date frame fits into it. All in points; `width_per_size`: of the label by its
// size.
[[nodiscard]] float date_label_size(float frame_width, float frame_height, float width_per_size);

// Any signature as a picture: a stored one in its own size, a drawn one in the size asked for.
[[nodiscard]] Result<RgbaImage> render_signature(const SignaturePayload& payload, std::uint32_t width,
                                                 std::uint32_t height, float pixels_per_point = 0);

}  // namespace lumora::pdf_ops
