#pragma once

#include <algorithm>
#include <memory>

#include "base/image.h"

namespace lumora::preprocess {

// The longer side of the page that text of the usual size would fill. A strip, such as a till
// receipt or a long screenshot, counts by its width.
template <typename Side>
[[nodiscard]] constexpr Side page_side(Side width, Side height) {
    return std::min(std::max(width, height), 2 * std::min(width, height));
}

struct PagePrint;

// A page at reduced size, where its preparation is decided on: an A4 page at some 150 dpi,
// whatever it was scanned with.
struct PageSketch {
    RgbImage color;
    GrayImage gray;
    int shrink = 1;  // sides of the image over those of the sketch, a whole number

    // Of `gray`, found when somebody first asks. To be reset by whoever changes that.
    [[nodiscard]] const PagePrint& print() const;
    mutable std::shared_ptr<const PagePrint> known_print;

    [[nodiscard]] int width() const { return static_cast<int>(gray.width()); }
    [[nodiscard]] int height() const { return static_cast<int>(gray.height()); }
    [[nodiscard]] int page_side() const { return preprocess::page_side(width(), height()); }
};

[[nodiscard]] PageSketch sketch_page(const RgbImage& image);

// What is darker than its surroundings by at least `contrast` grey levels: 255, the rest 0.
// Soft shades and large dark areas are no ink, only their sharp edges are.
[[nodiscard]] GrayImage find_ink(const GrayImage& gray, double contrast);

// The contrast that parts text from grain and from print showing through, by the page's own
// black and white.
[[nodiscard]] double text_contrast(const GrayImage& gray);

}  // namespace lumora::preprocess
