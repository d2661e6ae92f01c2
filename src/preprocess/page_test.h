#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/image.h"

// Pages drawn for the tests of this folder.
namespace lumora::preprocess::test {

using Color = std::uint32_t;  // 0xRRGGBB

// A4 at 150 dpi.
[[nodiscard]] RgbImage white_page(std::uint32_t width = 1240, std::uint32_t height = 1754);

// ASCII text with its baseline at y. `size`: height of the capitals; `stroke`: width of the pen.
void write(RgbImage& page, std::string_view text, int x, int y, int size = 16, int stroke = 2,
           Color color = 0);

// Lines of prose from `top` to `bottom`.
void write_prose(RgbImage& page, int top = 150, int bottom = 1600);

void fill(RgbImage& page, int x, int y, int width, int height, Color color = 0);

// Paper that bends down into a fold at x, photographed in light from the left: within about `reach` pixels of
// the fold up to the share `depth` of the light is gone.
void shade_fold(RgbImage& page, int x, double depth = 0.4, double reach = 30);

void draw_line(RgbImage& page, int x0, int y0, int x1, int y1, int width, Color color = 0);

// Two rings and a star.
void draw_seal(RgbImage& page, int x, int y, int radius, Color color = 0xdc1e28);

[[nodiscard]] Color color_at(const RgbImage& page, int x, int y);

// Grey levels below white, on average.
[[nodiscard]] double darkness(const RgbImage& page, int x, int y, int width, int height);

}  // namespace lumora::preprocess::test
