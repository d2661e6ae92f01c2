#pragma once

#include "base/image.h"

namespace lumora::pdf_ops {

// Makes the paper of a scanned page white and its print dark, whatever the light and the tone of
// the paper were; scanner stripes go, colours stay. An image of at most 15 pixels on a side
// comes back as it is.
[[nodiscard]] RgbImage normalize_scan_background(RgbImage image);

}  // namespace lumora::pdf_ops
