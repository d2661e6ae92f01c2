#pragma once

#include <atomic>
#include <map>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjGen.hh>

#include "base/result.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// The largest size, in points, that a picture is drawn at.
struct DrawnSize {
    float width = 0;
    float height = 0;
    bool operator==(const DrawnSize&) const = default;
};
using ImageDisplaySizes = std::map<QPDFObjGen, DrawnSize>;

inline constexpr const char* compression_cancelled = "Đã hủy nén PDF.";

// Runs the drawing operators of all pages, as far as they place pictures. Fails only when cancelled.
// A file whose pages can't be followed, or take too much work, gives nothing: a picture that is drawn
// somewhere unseen could be needed in full.
[[nodiscard]] Result<ImageDisplaySizes> collect_image_display_sizes(QPDF& pdf,
                                                                    const std::atomic<bool>& cancel);

}  // namespace lumora::pdf_ops
