#pragma once

#include <cstdint>

#include "base/image.h"
#include "base/result.h"
#include "store/overlays.h"

namespace lumora::gui {

// The stamp fills the whole picture; its ground is clear. Sides below 24 pixels become 24. Empty
// only when the picture would be too large. With `pixels_per_point` the strokes are as wide as in a PDF,
// else never too thin for a screen.
[[nodiscard]] RgbaImage render_vector_signature(const VectorStampKind& stamp, std::uint32_t width,
                                                std::uint32_t height, float pixels_per_point = 0);

// Any signature as a picture: a stored one in its own size, a drawn one in the size asked for.
[[nodiscard]] Result<RgbaImage> render_signature(const SignaturePayload& payload, std::uint32_t width,
                                                 std::uint32_t height, float pixels_per_point = 0);

}  // namespace lumora::gui
