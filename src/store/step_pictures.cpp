#include "store/step_pictures.h"

#include <fmt/format.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <filesystem>

#include "base/file_write.h"
#include "base/log.h"
#include "store/image_file.h"

namespace lumora {
namespace {

const char* folder() {
    static const char* const name = std::getenv("LUMORA_PICTURES");
    return name && *name ? name : nullptr;
}

void fill(RgbImage& image, const Box& box, const std::array<std::uint8_t, 3>& color) {
    const PixelRect area = pixels_of(box, image.width(), image.height());
    for (int y = area.y; y < area.y + area.height; ++y) {
        const auto row = image.row(static_cast<std::uint32_t>(y));
        for (int x = area.x; x < area.x + area.width; ++x)
            std::ranges::copy(color, row.begin() + std::ptrdiff_t{3} * x);
    }
}

void draw(RgbImage& image, const Frame& frame) {
    constexpr float thickness = 3;
    const Box& box = frame.box;
    fill(image, {box.x0, box.y0, box.x1, box.y0 + thickness}, frame.color);
    fill(image, {box.x0, box.y1 - thickness, box.x1, box.y1}, frame.color);
    fill(image, {box.x0, box.y0, box.x0 + thickness, box.y1}, frame.color);
    fill(image, {box.x1 - thickness, box.y0, box.x1, box.y1}, frame.color);
}

}  // namespace

bool keeps_step_pictures() {
    return folder() != nullptr;
}

void keep_step_picture(const RgbImage& picture, std::string_view step, std::span<const Frame> frames) {
    if (!keeps_step_pictures()) return;
    RgbImage drawn = picture.clone();
    for (const Frame& frame : frames) draw(drawn, frame);
    static std::atomic<int> count = 0;
    const auto path = std::filesystem::path(folder()) / fmt::format("{:04}-{}.png", ++count, step);
    const auto png = encode_png(drawn);
    const Result<> written =
        png ? write_file_atomic(path, *png, Durability::Cached) : std::unexpected(png.error());
    if (!written) log(LogLevel::Warn, "lumora_ocr::store", written.error().with_causes());
}

}  // namespace lumora
