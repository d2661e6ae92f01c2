#pragma once

#include <span>

#include "base/image.h"
#include "store/overlays.h"

namespace lumora::pdf_ops {

// Paints marks on the picture of their page, as they look in a PDF: text stays readable under a
// highlight. Later marks lie over earlier ones.
void paint_markup_on_image(RgbImage& image, std::span<const TextMark> marks);

}  // namespace lumora::pdf_ops
