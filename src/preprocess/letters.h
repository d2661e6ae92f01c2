#pragma once

#include <optional>
#include <span>
#include <vector>

#include "base/geometry.h"
#include "base/image.h"

namespace lumora::preprocess {

// Boxes of the pieces of ink that may be letters, by their size on a page at some 150 dpi.
[[nodiscard]] std::vector<PixelRect> find_letters(const GrayImage& ink);

// Those that stand in rows, also in upright ones. The grain of wood gives pieces as large as letters, too.
[[nodiscard]] std::vector<PixelRect> letters_in_rows(std::span<const PixelRect> letters);

// The ink of a page's sketch, and the letters in it.
struct PagePrint {
    double contrast = 0;  // by which ink is darker than paper, in grey levels
    GrayImage ink;
    std::vector<PixelRect> letters;

    explicit PagePrint(const GrayImage& sketch);

    // What detect_page_rotation and estimate_skew_angle make of it, found when somebody first asks.
    [[nodiscard]] int rotation() const;
    [[nodiscard]] float skew() const;

  private:
    mutable std::optional<int> rotation_;
    mutable std::optional<float> skew_;
};

}  // namespace lumora::preprocess
