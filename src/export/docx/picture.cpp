#include "export/docx/picture.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/numbers.h"
#include "store/image_file.h"

namespace lumora::docx {
namespace {

constexpr int smallest_side = 16;
constexpr int least_ink = 120, least_ink_width = 35, least_ink_height = 20;
constexpr float tallest = 9500;  // twips
constexpr std::uint32_t emu_per_twip = 635;

bool is_coloured_ink(int r, int g, int b) {
    const bool blue = (r < 81 || r - g < 25) && b - r >= 26 && r <= 189 && b - g >= 11;
    const bool red = r >= 81 && r - g >= 25 && (b - r < 26 ? r - b >= 21 : r <= 189);
    return blue || red;
}

// Whitens everything but coloured ink and gives the box of that; empty when there is too little.
PixelRect keep_coloured_ink(RgbImage& image) {
    const int width = static_cast<int>(image.width()), height = static_cast<int>(image.height());
    int count = 0, x0 = width, y0 = height, x1 = -1, y1 = -1;
    for (int y = 0; y < height; ++y) {
        std::uint8_t* pixel = image.row(static_cast<std::uint32_t>(y)).data();
        for (int x = 0; x < width; ++x, pixel += 3) {
            if (!is_coloured_ink(pixel[0], pixel[1], pixel[2])) {
                std::memset(pixel, 255, 3);
                continue;
            }
            ++count;
            x0 = std::min(x0, x);
            x1 = std::max(x1, x);
            y0 = std::min(y0, y);
            y1 = std::max(y1, y);
        }
    }
    const PixelRect box{x0, y0, x1 - x0 + 1, y1 - y0 + 1};
    return count >= least_ink && box.width >= least_ink_width && box.height >= least_ink_height ? box
                                                                                                : PixelRect{};
}

}  // namespace

std::optional<Paragraph> build_docx_picture_paragraph(const RgbImage& page, const PictureCut& cut,
                                                      std::uint32_t text_width, MediaStore& media) {
    const PixelRect box = pixels_of(cut.region, page.width(), page.height());
    if (box.width < smallest_side || box.height < smallest_side) return std::nullopt;
    RgbImage picture = cut_out(page, box);
    if (cut.only_ink) {
        const PixelRect ink = keep_coloured_ink(picture);
        if (ink.empty()) return std::nullopt;
        picture = cut_out(picture, ink);
    }
    const auto bytes = encode_png(picture);
    const auto item = bytes ? media.add(*bytes, "png") : Result<std::size_t>(std::unexpected(bytes.error()));
    if (!item) return std::nullopt;

    const auto w = static_cast<float>(picture.width()), h = static_cast<float>(picture.height());
    const float share =
        std::clamp(w / static_cast<float>(std::max({cut.page_width, page.width(), 1u})), 0.12f, 1.0f);
    float width = std::max(std::round(share * static_cast<float>(text_width)), 900.0f);
    float height = std::max(std::round(h / w * width), 400.0f);
    if (height > tallest) {
        width = std::max(std::round(tallest / height * width), 600.0f);
        height = tallest;
    }
    Paragraph paragraph;
    paragraph.align = Align::Center;
    paragraph.spacing = Spacing{100, 140, 240, false};
    paragraph.runs.push_back({{},
                              Picture{*item, to_integer<std::uint32_t>(width) * emu_per_twip,
                                      to_integer<std::uint32_t>(height) * emu_per_twip}});
    return paragraph;
}

}  // namespace lumora::docx
