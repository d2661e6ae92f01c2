#pragma once

#include <span>

#include "base/image.h"
#include "pdf_ops/redaction/sensitive_data.h"

namespace lumora::pdf_ops {

inline constexpr float agreement_dpi = 100;

// Whether the text of a PDF page surely says all that the page shows, so that nobody need read its
// picture: the words are Vietnamese and whole, and besides them there are only rules. `picture`: of the
// page, at agreement_dpi.
[[nodiscard]] bool text_says_all(std::span<const OcrDetectionLine> text, const RgbImage& picture);

// Whether the text is what a scanner made of Vietnamese that it can't read: "cHU TICH Uv SAN NHAN". Hardly a
// word of it was read from the picture, too.
[[nodiscard]] bool is_misread(std::span<const OcrDetectionLine> text,
                              std::span<const OcrDetectionLine> reading);

// Printing through PostScript and old fonts may leave the numbers of glyphs instead of letters.
[[nodiscard]] bool holds_glyph_numbers(std::span<const OcrDetectionLine> text);

}  // namespace lumora::pdf_ops
