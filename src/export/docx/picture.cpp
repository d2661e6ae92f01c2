#include "export/docx/picture.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "base/numbers.h"
#include "export/docx/format/encode_picture.h"
#include "export/docx/tables/pixel_style.h"
#include "layout/page/line_preparation.h"

namespace lumora::docx {
namespace {

constexpr int smallest_side = 16;
constexpr int least_ink = 120, least_ink_width = 35, least_ink_height = 20;
constexpr std::uint32_t emu_per_twip = 635;

// Tells the coloured ink of pens and seals from paper and print, which may have a colour as well.
class InkColor {
  public:
    explicit InkColor(const RgbImage& page) : paper_(measure_paper_color(page)), print_(find_print(page)) {}

    [[nodiscard]] bool is_coloured(const std::uint8_t* pixel) const {
        return has_color_of_ink(on_white(pixel)) && !is_coloured_print(pixel);
    }
    [[nodiscard]] bool is_black(const std::uint8_t* pixel) const {
        return std::max({pixel[0], pixel[1], pixel[2]}) < lightest_black || is_coloured_print(pixel);
    }

  private:
    using Color = std::array<int, 3>;
    static constexpr int lightest_black = 150;

    [[nodiscard]] Color on_white(const std::uint8_t* pixel) const {
        const int lightest = std::ranges::max(paper_);
        Color color;
        for (std::size_t c = 0; c < 3; ++c) color[c] = pixel[c] * lightest / std::max<int>(paper_[c], 1);
        return color;
    }
    static bool has_color_of_ink(const Color& color) {
        const auto [r, g, b] = color;
        const bool blue = (r < 81 || r - g < 25) && b - r >= 26 && r <= 189 && b - g >= 11;
        const bool red = r >= 81 && r - g >= 25 && (b - r < 26 ? r - b >= 21 : r <= 189);
        return blue || red;
    }

    // What is missing to white, in percent of the channel that misses most: the same for thin and thick ink.
    static Color tone_of(const Color& color) {
        const int most = std::max(1, 255 - std::ranges::min(color));
        return {100 * (255 - color[0]) / most, 100 * (255 - color[1]) / most, 100 * (255 - color[2]) / most};
    }
    [[nodiscard]] bool is_coloured_print(const std::uint8_t* pixel) const {
        constexpr int alike = 12;
        if (!print_) return false;
        const Color color = on_white(pixel), tone = tone_of(color);
        return has_color_of_ink(color) &&
               std::ranges::equal(tone, *print_, [](int a, int b) { return std::abs(a - b) <= alike; });
    }
    // The tone of most dark places, unless that is black.
    [[nodiscard]] std::optional<Color> find_print(const RgbImage& page) const {
        constexpr std::uint32_t steps = 300;
        std::array<std::vector<int>, 3> dark;
        for (std::uint32_t y = 0; y < steps; ++y) {
            const std::uint8_t* const row = page.row(page.height() * y / steps).data();
            for (std::uint32_t x = 0; x < steps; ++x) {
                const Color color = on_white(row + std::size_t{3} * (page.width() * x / steps));
                if (std::ranges::max(color) >= lightest_black) continue;  // so are seals
                for (std::size_t c = 0; c < 3; ++c) dark[c].push_back(color[c]);
            }
        }
        if (dark[0].empty()) return std::nullopt;
        const Color usual{percentile(dark[0], 0.5), percentile(dark[1], 0.5), percentile(dark[2], 0.5)};
        return has_color_of_ink(usual) ? std::optional(tone_of(usual)) : std::nullopt;
    }

    PaperColor paper_;
    std::optional<Color> print_;
};

// Which pixels of a picture are ink.
class InkMap {
  public:
    InkMap(const RgbImage& image, const InkColor& color, std::span<const PixelRect> print,
           std::span<const PixelRect> shown_elsewhere)
        : width_(static_cast<int>(image.width())),
          height_(static_cast<int>(image.height())),
          ink_(image.width() * std::size_t{image.height()}) {
        for (int y = 0; y < height_; ++y) {
            const std::uint8_t* pixel = image.row(static_cast<std::uint32_t>(y)).data();
            for (int x = 0; x < width_; ++x, pixel += 3)
                at(x, y) = color.is_coloured(pixel) ? coloured : color.is_black(pixel) ? black : none;
        }
        for (const PixelRect& box : print)
            for_each_in(box, [](Kind& kind) {
                if (kind == black) kind = none;
            });
        for (const PixelRect& box : shown_elsewhere) for_each_in(box, [](Kind& kind) { kind = none; });
    }

    // The frame of a certificate, the last rule of a table, the dark edge and the streaks of a copy run
    // through the whole picture. No pen does.
    void drop_rules() {
        const auto is_rule = [](int inked, int length) { return 10 * inked > 8 * length; };
        std::vector<int> columns, rows;
        for (int x = 0; x < width_; ++x) {
            int inked = 0;
            for (int y = 0; y < height_; ++y)
                inked += is_black(x - 1, y) || is_black(x, y) || is_black(x + 1, y);
            if (is_rule(inked, height_)) columns.push_back(x);
        }
        for (int y = 0; y < height_; ++y) {
            int inked = 0;
            for (int x = 0; x < width_; ++x)
                inked += is_black(x, y - 1) || is_black(x, y) || is_black(x, y + 1);
            if (is_rule(inked, width_)) rows.push_back(y);
        }
        const auto clear = [&](int x, int y) {
            if (is_black(x, y)) at(x, y) = none;
        };
        for (const int x : columns)
            for (int y = 0; y < height_; ++y)
                for (int near = x - 1; near <= x + 1; ++near) clear(near, y);
        for (const int y : rows)
            for (int x = 0; x < width_; ++x)
                for (int near = y - 1; near <= y + 1; ++near) clear(x, near);
    }

    // Dust and the ends of strokes that reach in from outside.
    void drop_specks() {
        constexpr int tile = 12, least = 10;
        for (int top = 0; top < height_; top += tile)
            for (int left = 0; left < width_; left += tile) {
                const int bottom = std::min(top + tile, height_), right = std::min(left + tile, width_);
                int count = 0;
                for (int y = top; y < bottom; ++y)
                    for (int x = left; x < right; ++x) count += at(x, y) != none;
                for (int y = top; count < least && y < bottom; ++y)
                    std::fill_n(&at(left, y), right - left, none);
            }
    }

    // Empty when there is too little.
    [[nodiscard]] PixelRect box() const {
        int count = 0, x0 = width_, y0 = height_, x1 = -1, y1 = -1;
        for (int y = 0; y < height_; ++y)
            for (int x = 0; x < width_; ++x) {
                if (!is_ink(x, y)) continue;
                ++count;
                x0 = std::min(x0, x);
                x1 = std::max(x1, x);
                y0 = std::min(y0, y);
                y1 = std::max(y1, y);
            }
        const PixelRect box{x0, y0, x1 - x0 + 1, y1 - y0 + 1};
        const bool enough =
            count >= least_ink && box.width >= least_ink_width && box.height >= least_ink_height;
        return enough ? box : PixelRect{};
    }

    [[nodiscard]] bool is_ink(int x, int y) const {
        return ink_[static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
                    static_cast<std::size_t>(x)] != none;
    }

  private:
    enum Kind : std::uint8_t { none, coloured, black };
    void for_each_in(const PixelRect& box, const auto& change) {
        for (int y = std::max(box.y, 0); y < std::min(box.y + box.height, height_); ++y)
            for (int x = std::max(box.x, 0); x < std::min(box.x + box.width, width_); ++x) change(at(x, y));
    }
    bool is_black(int x, int y) { return x >= 0 && y >= 0 && x < width_ && y < height_ && at(x, y) == black; }
    Kind& at(int x, int y) {
        return ink_[static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
                    static_cast<std::size_t>(x)];
    }

    int width_, height_;
    std::vector<Kind> ink_;
};

// Leaves the ink of a picture on white paper. Gives where it stands, nothing when there is next to none.
PixelRect keep_ink(RgbImage& image, const InkColor& color, std::span<const PixelRect> print,
                   std::span<const PixelRect> shown_elsewhere) {
    InkMap ink(image, color, print, shown_elsewhere);
    ink.drop_rules();
    ink.drop_specks();
    const PixelRect box = ink.box();
    if (box.empty()) return box;
    for (int y = 0; y < static_cast<int>(image.height()); ++y) {
        std::uint8_t* pixel = image.row(static_cast<std::uint32_t>(y)).data();
        for (int x = 0; x < static_cast<int>(image.width()); ++x, pixel += 3)
            if (!ink.is_ink(x, y)) std::memset(pixel, 255, 3);
    }
    return box;
}

bool is_marked(const RgbImage& page, int x, int y) {
    constexpr int darkest_paper = 200;
    const std::uint8_t* pixel = page.row(static_cast<std::uint32_t>(y)).data() + std::ptrdiff_t{3} * x;
    return std::min({pixel[0], pixel[1], pixel[2]}) < darkest_paper;
}

// Along most of the box.
bool row_is_marked(const RgbImage& page, const PixelRect& box, int y) {
    int marked = 0;
    for (int x = box.x; x < box.x + box.width; ++x) marked += is_marked(page, x, y);
    return 4 * marked > 3 * box.width;
}

// Headings that were taken off a picture leave the rim of their coloured ground.
PixelRect without_rims(const RgbImage& page, PixelRect box) {
    const int most = box.height / 12;
    for (int i = 0; i < most && row_is_marked(page, box, box.y); ++i) ++box.y, --box.height;
    for (int i = 0; i < most && row_is_marked(page, box, box.y + box.height - 1); ++i) --box.height;
    return box;
}

// A drawing on grey paper gets white paper. Photographs have no such even ground, or a coloured one, and
// stay.
void whiten_paper(RgbImage& image) {
    constexpr int darkest_paper = 170, spread = 20, most_colour = 40;
    std::array<std::size_t, 256> levels{};
    const auto level_of = [](const std::uint8_t* pixel) { return (pixel[0] + 2 * pixel[1] + pixel[2]) / 4; };
    const std::span<std::uint8_t> bytes = image.bytes();
    for (std::size_t i = 0; i + 2 < bytes.size(); i += 3) {
        const auto [least, most] = std::minmax({bytes[i], bytes[i + 1], bytes[i + 2]});
        if (most - least < most_colour) ++levels[static_cast<std::size_t>(level_of(&bytes[i]))];
    }
    const int paper = static_cast<int>(std::ranges::max_element(levels) - levels.begin());
    if (paper < darkest_paper) return;
    std::size_t even = 0;
    for (int i = paper - spread; i <= std::min(paper + spread, 255); ++i)
        even += levels[static_cast<std::size_t>(i)];
    if (10 * even < 7 * (bytes.size() / 3)) return;
    const int white = std::max(paper - spread / 2, 1);
    for (std::uint8_t& value : bytes) value = static_cast<std::uint8_t>(std::min(255, value * 255 / white));
}

void clear(RgbImage& image, const PixelRect& area) {
    const int left = std::max(area.x, 0),
              right = std::min(area.x + area.width, static_cast<int>(image.width()));
    const int bottom = std::min(area.y + area.height, static_cast<int>(image.height()));
    for (int y = std::max(area.y, 0); y < bottom && left < right; ++y)
        std::memset(image.row(static_cast<std::uint32_t>(y)).data() + std::ptrdiff_t{3} * left, 255,
                    std::size_t{3} * static_cast<std::size_t>(right - left));
}

}  // namespace

float sheet_width(const Page& page) {
    constexpr float lines_across = 50;  // as high as wide
    return std::max(static_cast<float>(page.width), lines_across * layout::usual_line_height(page.lines));
}

Box with_whole_ink(const RgbImage& page, const Box& part, float sheet_width) {
    const PixelRect start = pixels_of(part, page.width(), page.height());
    if (start.empty()) return part;
    const int reach = static_cast<int>(sheet_width / 7), gap = static_cast<int>(page.width()) / 400;
    const int width = static_cast<int>(page.width()), height = static_cast<int>(page.height());
    int x0 = start.x, y0 = start.y, x1 = start.x + start.width - 1, y1 = start.y + start.height - 1;
    const InkColor color(page);
    const auto has_ink = [&](int from_x, int from_y, int to_x, int to_y) {
        for (int y = from_y; y <= to_y; ++y)
            for (int x = from_x; x <= to_x; ++x) {
                if (color.is_coloured(page.row(static_cast<std::uint32_t>(y)).data() + std::ptrdiff_t{3} * x))
                    return true;
            }
        return false;
    };
    // A step at a time on each side, until all four edges are free.
    const int step = gap + 1;
    for (bool grown = true; grown;) {
        grown = false;
        const auto grow = [&](int& edge, int next, int limit, bool ink) {
            if (!ink || std::abs(next - limit) > reach) return;
            edge = next;
            grown = true;
        };
        if (x0 >= step) grow(x0, x0 - step, start.x, has_ink(x0 - step, y0, x0 - 1, y1));
        if (y0 >= step) grow(y0, y0 - step, start.y, has_ink(x0, y0 - step, x1, y0 - 1));
        if (x1 + step < width) grow(x1, x1 + step, start.x + start.width, has_ink(x1 + 1, y0, x1 + step, y1));
        if (y1 + step < height)
            grow(y1, y1 + step, start.y + start.height, has_ink(x0, y1 + 1, x1, y1 + step));
    }
    return {static_cast<float>(x0), static_cast<float>(y0), static_cast<float>(x1 + 1),
            static_cast<float>(y1 + 1)};
}

std::optional<CutPicture> cut_picture(const RgbImage& page, const PictureCut& cut, MediaStore& media) {
    PixelRect box = pixels_of(cut.region, page.width(), page.height());
    if (box.width < smallest_side || box.height < smallest_side) return std::nullopt;
    if (cut.without_rims) box = without_rims(page, box);
    std::optional<RgbImage> picture = cut_out(page, box);
    const auto in_picture = [&](std::span<const Box> places) {
        std::vector<PixelRect> rects;
        for (const Box& place : places) {
            const PixelRect rect = pixels_of(place, page.width(), page.height());
            rects.push_back({rect.x - box.x, rect.y - box.y, rect.width, rect.height});
        }
        return rects;
    };
    if (cut.only_ink) {
        const PixelRect ink =
            keep_ink(*picture, InkColor(page), in_picture(cut.print), in_picture(cut.shown_elsewhere));
        if (ink.empty()) return std::nullopt;
        picture = cut_out(*picture, ink);
        box = {box.x + ink.x, box.y + ink.y, ink.width, ink.height};
    } else {
        whiten_paper(*picture);
        for (const PixelRect& print : in_picture(cut.print)) clear(*picture, print);
    }
    const float width = static_cast<float>(picture->width()) * cut.twips_a_pixel;
    const float height = static_cast<float>(picture->height()) * cut.twips_a_pixel;
    const float scale = std::min(
        {1.0f, static_cast<float>(cut.most_width) / width, static_cast<float>(cut.most_height) / height});
    auto encoded = encode_picture(*picture, 1440 / (cut.twips_a_pixel * scale));
    if (!encoded) return std::nullopt;
    const auto item = media.add(encoded->bytes, std::move(encoded->extension));
    if (!item) return std::nullopt;

    const auto extent = [&](float twips) {
        return to_integer<std::uint32_t>(std::round(twips * scale)) * emu_per_twip;
    };
    const auto left = static_cast<float>(box.x), top = static_cast<float>(box.y);
    return CutPicture{
        {*item, extent(width), extent(height), std::nullopt},
        {left, top, left + static_cast<float>(box.width), top + static_cast<float>(box.height)}};
}

std::optional<Paragraph> build_docx_picture_paragraph(const RgbImage& page, const PictureCut& cut,
                                                      MediaStore& media) {
    auto cut_out = cut_picture(page, cut, media);
    if (!cut_out) return std::nullopt;
    Paragraph paragraph;
    paragraph.align = Align::Center;
    paragraph.spacing = Spacing{100, 140, 240, false};
    paragraph.runs.push_back({{}, cut_out->picture});
    return paragraph;
}

}  // namespace lumora::docx
