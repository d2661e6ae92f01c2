#pragma once

#include <optional>

#include "base/image.h"

namespace lumora::pdf_ops {

// Makes a page of text that was photographed in dim light as bright as others, on which all other steps
// count. False when it is no such page.
bool light_up(RgbImage& image);

// Makes the paper of a scanned page white and its print dark, whatever the light and the tone of
// the paper were; scanner stripes go, colours stay. An image of at most 15 pixels on a side
// comes back as it is.
[[nodiscard]] RgbImage normalize_scan_background(RgbImage image);

// Whether much of the page is paper. A photograph or a printed cover that fills it has nothing to clean.
[[nodiscard]] bool shows_paper(const RgbImage& image);

// The same as normalize_scan_background; none when nobody would notice it. Such a page can keep its picture
// as it is packed.
[[nodiscard]] std::optional<RgbImage> whiten_scan(const RgbImage& image);

}  // namespace lumora::pdf_ops
