#include "layout/regions/region_picture.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdlib>
#include <filesystem>

#include "base/file_write.h"
#include "base/log.h"
#include "store/image_file.h"

namespace lumora::layout {
namespace {

using Color = std::array<std::uint8_t, 3>;

Color color_of(LayoutRole role) {
    switch (role) {
        case LayoutRole::Title:
        case LayoutRole::Heading:
            return {220, 0, 0};
        case LayoutRole::Paragraph:
            return {0, 150, 0};
        case LayoutRole::Table:
            return {0, 0, 230};
        case LayoutRole::Figure:
        case LayoutRole::Seal:
            return {170, 0, 200};
        case LayoutRole::Header:
        case LayoutRole::Footer:
            return {240, 130, 0};
        default:
            return {120, 120, 120};
    }
}

void fill(RgbImage& image, const Box& box, const Color& color) {
    const PixelRect area = pixels_of(box, image.width(), image.height());
    for (int y = area.y; y < area.y + area.height; ++y) {
        const auto row = image.row(static_cast<std::uint32_t>(y));
        for (int x = area.x; x < area.x + area.width; ++x)
            std::ranges::copy(color, row.begin() + std::ptrdiff_t{3} * x);
    }
}

void draw_frame(RgbImage& image, const Box& box, const Color& color) {
    constexpr float thickness = 4;
    fill(image, {box.x0, box.y0, box.x1, box.y0 + thickness}, color);
    fill(image, {box.x0, box.y1 - thickness, box.x1, box.y1}, color);
    fill(image, {box.x0, box.y0, box.x0 + thickness, box.y1}, color);
    fill(image, {box.x1 - thickness, box.y0, box.x1, box.y1}, color);
}

}  // namespace

void keep_region_picture(const RgbImage& page, std::span<const LayoutRegion> regions, std::string_view step) {
    const char* folder = std::getenv("LUMORA_LAYOUT_PICTURES");
    if (!folder || !*folder) return;
    RgbImage picture = page.clone();
    for (const LayoutRegion& region : regions)
        draw_frame(picture, polygon_box(region.polygon), color_of(region.role));

    static std::atomic<int> count = 0;
    const auto path = std::filesystem::path(folder) / fmt::format("{:04}-{}.png", ++count, step);
    const auto png = encode_png(picture);
    const Result<> written =
        png ? write_file_atomic(path, *png, Durability::Cached) : std::unexpected(png.error());
    if (!written) log(LogLevel::Warn, "lumora_ocr::layout", written.error().with_causes());
}

}  // namespace lumora::layout
