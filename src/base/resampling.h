#pragma once

#include <array>

#include "base/image.h"

// Pictures made anew from the pixels of others: what OpenCV makes, several times as fast.
namespace lumora {

// Fills a smaller picture, which has its size already, with averages over a larger one, as cv::INTER_AREA
// does.
template <int Channels>
void shrink_into(PixelImage<Channels>& small, const PixelImage<Channels>& large);

// The means of squares of four pixels. A row or column left over at the end falls away. Empty when nothing is
// left, or no memory.
[[nodiscard]] GrayImage halved(const GrayImage& picture);
[[nodiscard]] RgbImage halved(const RgbImage& picture);

// Where a pixel of a new picture lies in the old one: x and y are the sums of a row, times the new x, y
// and 1.
using WayBack = std::array<std::array<double, 3>, 2>;

// What cv::warpAffine makes of a page that leans by a few degrees, white around it. Steeper ones take longer.
void turn_leaning(const GrayImage& picture, const WayBack& back, GrayImage& turned);

}  // namespace lumora
