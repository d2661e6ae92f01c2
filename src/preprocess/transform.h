#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "base/image.h"

// Scaling and turning of page images, and the input of the two page models.
namespace lumora::preprocess {

[[nodiscard]] RgbImage to_rgb(const GrayImage& image);

enum class ResizeFilter { Bilinear, CatmullRom, Lanczos3 };

// An image of exactly that size. Shrinking averages over all pixels that it covers, so
// thin strokes and rules survive.
[[nodiscard]] RgbImage resize_rgb_image(const RgbImage& image, std::uint32_t width, std::uint32_t height,
                                        ResizeFilter filter = ResizeFilter::Bilinear);

// The same, smoothly where it grows.
[[nodiscard]] GrayImage resize_gray_image(const GrayImage& image, std::uint32_t width, std::uint32_t height);

// Turns clockwise by 90, 180 or 270 degrees, modulo 360; any other angle copies.
[[nodiscard]] RgbImage rotate_image_by_right_angle(const RgbImage& image, int degrees);

// Turns clockwise for positive angles, on a canvas that holds the whole page; white around it.
[[nodiscard]] RgbImage rotate_image_by_angle(const RgbImage& image, float degrees);

// The way from a raw page image to the geometry of the processed one: first the right
// angle (clockwise), then the skew is undone when it is at least 0.1 degrees.
[[nodiscard]] RgbImage apply_page_rotation_and_skew(const RgbImage& image, int rotation, float skew);
[[nodiscard]] RgbImage apply_page_rotation_and_skew(RgbImage&& image, int rotation, float skew);
[[nodiscard]] GrayImage apply_page_rotation_and_skew(const GrayImage& image, int rotation, float skew);

// Where a point of an image made by apply_page_rotation_and_skew, of the size `turned`, lies in
// the raw page.
struct ImageSize {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
};
[[nodiscard]] Point raw_page_point(Point point, ImageSize turned, ImageSize raw, int rotation, float skew);

// The image as it is, a plane for each of `channels` (0 is red): see the model's page for their order. Mean
// and deviation are taken by plane number all the same.
[[nodiscard]] std::vector<float> build_model_tensor(const RgbImage& image,
                                                    const std::array<std::size_t, 3>& channels,
                                                    const std::array<float, 3>& mean,
                                                    const std::array<float, 3>& deviation);

}  // namespace lumora::preprocess
