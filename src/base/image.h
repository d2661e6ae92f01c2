#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "base/geometry.h"
#include "base/pixel_memory.h"
#include "base/result.h"

namespace lumora {

inline constexpr std::uint32_t max_image_side = 16'384;
inline constexpr std::uint64_t max_image_pixels = 40'000'000;

// Refuses sides outside 1 to 16,384 and more than 40,000,000 pixels.
[[nodiscard]] Result<> check_image_dimensions(std::uint64_t width, std::uint64_t height);

// A picture that owns its bytes, row by row without gaps. Moving is free, copying
// needs clone(). A default-made image is empty: no side, no bytes.
template <int Channels>
class PixelImage {
  public:
    PixelImage() = default;
    PixelImage(PixelImage&& other) noexcept { *this = std::move(other); }
    PixelImage& operator=(PixelImage&& other) noexcept {
        bytes_ = std::move(other.bytes_);
        width_ = std::exchange(other.width_, 0);
        height_ = std::exchange(other.height_, 0);
        return *this;
    }

    // Every byte starts as `fill`. Fails beyond the limits of check_image_dimensions.
    [[nodiscard]] static Result<PixelImage> create(std::uint64_t width, std::uint64_t height,
                                                   std::uint8_t fill = 255);

    // The same with whatever the memory holds, for callers that write every byte: filling a page first
    // takes as long as a pass over it.
    [[nodiscard]] static Result<PixelImage> create_unset(std::uint64_t width, std::uint64_t height);

    [[nodiscard]] PixelImage clone() const;

    [[nodiscard]] std::uint32_t width() const { return width_; }
    [[nodiscard]] std::uint32_t height() const { return height_; }
    [[nodiscard]] bool empty() const { return width_ == 0; }
    [[nodiscard]] std::size_t stride() const { return std::size_t{width_} * Channels; }
    [[nodiscard]] std::uint8_t* data() { return bytes_.get(); }
    [[nodiscard]] const std::uint8_t* data() const { return bytes_.get(); }
    [[nodiscard]] std::span<std::uint8_t> bytes() { return {data(), stride() * height_}; }
    [[nodiscard]] std::span<const std::uint8_t> bytes() const { return {data(), stride() * height_}; }
    [[nodiscard]] std::span<std::uint8_t> row(std::uint32_t y) { return {data() + y * stride(), stride()}; }
    [[nodiscard]] std::span<const std::uint8_t> row(std::uint32_t y) const {
        return {data() + y * stride(), stride()};
    }

  private:
    PixelBytes bytes_;
    std::uint32_t width_ = 0;
    std::uint32_t height_ = 0;
};

using RgbImage = PixelImage<3>;  // red, green, blue: never OpenCV's order
using GrayImage = PixelImage<1>;
using RgbaImage = PixelImage<4>;  // the colour of a half clear pixel is not darkened by its alpha

// The system's grey level of a colour.
[[nodiscard]] constexpr std::uint8_t gray_level(int red, int green, int blue) {
    return static_cast<std::uint8_t>((299 * red + 587 * green + 114 * blue) / 1000);
}

// A copy of the part of the image that lies in the rectangle; empty when none does.
[[nodiscard]] RgbImage cut_out(const RgbImage& image, const PixelRect& rect);
[[nodiscard]] GrayImage cut_out(const GrayImage& image, const PixelRect& rect);

[[nodiscard]] GrayImage to_gray(const RgbImage& image);

}  // namespace lumora
