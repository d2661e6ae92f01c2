#include "base/image.h"

#include <fmt/format.h>

#include <algorithm>
#include <new>

#include "base/wide_loops.h"

namespace lumora {
namespace {

LUMORA_WIDE_LOOPS void write_levels(const std::uint8_t* rgb, std::span<std::uint8_t> levels) {
    for (std::size_t i = 0; i < levels.size(); ++i)
        levels[i] = gray_level(rgb[3 * i], rgb[3 * i + 1], rgb[3 * i + 2]);
}

}  // namespace

Result<> check_image_dimensions(std::uint64_t width, std::uint64_t height) {
    const bool sides = width >= 1 && width <= max_image_side && height >= 1 && height <= max_image_side;
    if (sides && width * height <= max_image_pixels) return {};
    return fail(fmt::format("Kích thước ảnh {} × {} vượt giới hạn xử lý của Orvi", width, height));
}

template <int Channels>
Result<PixelImage<Channels>> PixelImage<Channels>::create(std::uint64_t width, std::uint64_t height,
                                                          std::uint8_t fill) {
    PixelImage image = TRY(create_unset(width, height));
    std::ranges::fill(image.bytes(), fill);
    return image;
}

template <int Channels>
Result<PixelImage<Channels>> PixelImage<Channels>::create_unset(std::uint64_t width, std::uint64_t height) {
    TRY(check_image_dimensions(width, height));
    PixelImage image;
    image.width_ = static_cast<std::uint32_t>(width);
    image.height_ = static_cast<std::uint32_t>(height);
    image.bytes_ = take_pixel_bytes(image.stride() * image.height_);
    if (!image.bytes_) return fail("Không đủ bộ nhớ cho ảnh");
    return image;
}

template <int Channels>
PixelImage<Channels> PixelImage<Channels>::clone() const {
    PixelImage copy;
    copy.width_ = width_;
    copy.height_ = height_;
    copy.bytes_ = take_pixel_bytes(bytes().size());
    if (!copy.bytes_) throw std::bad_alloc();
    std::ranges::copy(bytes(), copy.bytes_.get());
    return copy;
}

template class PixelImage<1>;
template class PixelImage<3>;
template class PixelImage<4>;

template <int Channels>
static PixelImage<Channels> part_of(const PixelImage<Channels>& image, const PixelRect& rect) {
    const auto within = [](std::int64_t at, std::uint32_t limit) {
        return static_cast<std::uint32_t>(std::clamp<std::int64_t>(at, 0, limit));
    };
    const std::uint32_t x0 = within(rect.x, image.width());
    const std::uint32_t y0 = within(rect.y, image.height());
    const std::uint32_t x1 = within(std::int64_t{rect.x} + rect.width, image.width());
    const std::uint32_t y1 = within(std::int64_t{rect.y} + rect.height, image.height());
    if (x1 <= x0 || y1 <= y0) return {};
    auto part = PixelImage<Channels>::create_unset(x1 - x0, y1 - y0).value();
    for (std::uint32_t y = 0; y < part.height(); ++y)
        std::ranges::copy(image.row(y0 + y).subspan(std::size_t{x0} * Channels, part.stride()),
                          part.row(y).begin());
    return part;
}

RgbImage cut_out(const RgbImage& image, const PixelRect& rect) {
    return part_of(image, rect);
}

GrayImage cut_out(const GrayImage& image, const PixelRect& rect) {
    return part_of(image, rect);
}

GrayImage to_gray(const RgbImage& image) {
    if (image.empty()) return {};
    GrayImage gray = GrayImage::create_unset(image.width(), image.height()).value();
    write_levels(image.data(), gray.bytes());
    return gray;
}

}  // namespace lumora
