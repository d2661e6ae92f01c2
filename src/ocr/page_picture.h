#pragma once

#include <array>
#include <vector>

#include "base/geometry.h"
#include "base/image.h"

// Steps that turn a scan into clean dark text on light paper. In pictures of ink, ink is
// 255 and paper 0.
namespace lumora::ocr {

// Grey picture without what dirt, light and stamps add: black text beneath a red seal
// stays, and so does red text.
[[nodiscard]] GrayImage clean_page(const RgbImage& image);

// Usual grey level of the blank page.
[[nodiscard]] int paper_level(const GrayImage& grey);

[[nodiscard]] GrayImage find_ink(const GrayImage& grey);

// Degrees by which the text runs down to the right; 0 when nothing tells.
[[nodiscard]] double find_skew(const GrayImage& ink);

// x' = m[0] x + m[1] y + m[2], y' = m[3] x + m[4] y + m[5].
struct Affine {
    std::array<double, 6> m{1, 0, 0, 0, 1, 0};
    [[nodiscard]] Point apply(double x, double y) const {
        return {static_cast<float>(m[0] * x + m[1] * y + m[2]),
                static_cast<float>(m[3] * x + m[4] * y + m[5])};
    }
};

struct StraightPage {
    GrayImage grey;
    Affine back;  // from its pixels to those of the picture it was made of
};

// Undoes the skew, given in degrees, and enlarges `zoom` times.
[[nodiscard]] Result<StraightPage> straighten(const GrayImage& grey, double skew, int zoom, int paper);

// Turns dark areas with light text, such as the heads of tables, into light ones with
// dark text. Gives their frames.
std::vector<PixelRect> invert_dark_areas(GrayImage& grey, int letter, int paper);

}  // namespace lumora::ocr
