#include "line_style/line_ink.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "base/numbers.h"
#include "base/text.h"
#include "preprocess/rules/red_ink.h"
#include "words/seal_text.h"
#include "words/word_records.h"

namespace lumora::line_style {
namespace {

constexpr int ink_contrast = 42;   // grey levels between a line's ink and its ground
constexpr int pale_contrast = 18;  // the same, where the text was read without doubt
constexpr int enough_pixels = 24;  // a smaller line is no evidence
constexpr float no_ink = 0.012f;   // share of the line's pixels
constexpr float thin_ink = 0.03f;  // the same
constexpr float slanted = 8;       // degrees
constexpr float seal_margin = 8;   // pixels around the box of a seal
constexpr float doubtful_score = 0.5f;
constexpr float doubtful_seal_score = 0.72f;

struct Ink {
    int sampled = 0;
    int found = 0;
    [[nodiscard]] float share() const {
        return sampled == 0 ? 0 : static_cast<float>(found) / static_cast<float>(sampled);
    }
    [[nodiscard]] bool missing() const { return sampled >= enough_pixels && (found < 5 || share() < no_ink); }
};

// The part of a pixel row inside a polygon, as its first and last x; first > last: none.
std::pair<float, float> part_of_row(const Polygon& polygon, float y) {
    float first = INFINITY, last = -INFINITY;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const Point a = polygon[i], b = polygon[(i + 1) % polygon.size()];
        if ((a.y > y) == (b.y > y)) continue;
        const float x = a.x + (y - a.y) / (b.y - a.y) * (b.x - a.x);
        first = std::min(first, x);
        last = std::max(last, x);
    }
    return {first, last};
}

enum class Count { AllInk, InkThatIsNotRed };

// The rest of a rule reads as a letter or two, and surely so.
bool is_surely_read(const Line& line) {
    constexpr std::size_t least_letters = 4;
    constexpr float sure = 0.85f;
    double sum = 0;
    const std::vector<WordConfidenceSample> words = collect_word_scores(line);
    for (const WordConfidenceSample& word : words) sum += word.adjusted_score;
    return !words.empty() && count_letters(line.text) >= least_letters &&
           sum >= sure * static_cast<double>(words.size());
}

// Light text on a dark ground counts as ink like dark text on paper.
Ink measure_ink(const RgbImage& image, const Line& line, Count count) {
    const int contrast = is_surely_read(line) ? pale_contrast : ink_contrast;
    const Polygon& polygon = line.polygon;
    const PixelRect box = pixels_of(polygon_box(polygon), image.width(), image.height());
    std::array<int, 256> levels{}, counted{};
    Ink ink;
    for (int y = box.y; y < box.y + box.height; ++y) {
        const auto [first, last] = part_of_row(polygon, static_cast<float>(y) + 0.5f);
        const int from = std::max(box.x, to_integer<int>(std::ceil(first - 0.5f)));
        const int to = std::min(box.x + box.width - 1, to_integer<int>(std::floor(last - 0.5f)));
        const std::uint8_t* row = image.row(static_cast<std::uint32_t>(y)).data();
        for (int x = from; x <= to; ++x) {
            const std::uint8_t* p = row + 3 * x;
            const std::uint8_t level = gray_level(p[0], p[1], p[2]);
            ++levels[level];
            ++ink.sampled;
            counted[level] += count == Count::AllInk || !preprocess::is_red_ink(p[0], p[1], p[2]);
        }
    }
    int ground = 0;  // the level that four fifths of the pixels don't exceed
    for (int below = levels[0]; 5 * below < 4 * ink.sampled && ground < 255;) below += levels[++ground];
    for (int level = 0; level < 256; ++level)
        if (std::abs(level - ground) >= contrast) ink.found += counted[level];
    return ink;
}

// Degrees between the line's direction and the nearest side of the page.
float slant_of(const Line& line) {
    const float dx = std::abs(line.polygon[1].x - line.polygon[0].x);
    const float dy = std::abs(line.polygon[1].y - line.polygon[0].y);
    return std::atan2(std::min(dx, dy), std::max(dx, dy)) * 180 / std::numbers::pi_v<float>;
}

bool lies_on_seal(const Line& line, std::span<const LayoutRegion> regions) {
    const Point center = polygon_center(line.polygon);
    return std::ranges::any_of(regions, [&](const LayoutRegion& region) {
        if (region.role != LayoutRole::Seal) return false;
        const Box box = polygon_box(region.polygon);
        return Box{box.x0 - seal_margin, box.y0 - seal_margin, box.x1 + seal_margin, box.y1 + seal_margin}
            .contains(center);
    });
}

}  // namespace

void retain_lines_with_ink(std::vector<Line>& lines, const preprocess::PagePicture& page,
                           std::span<const LayoutRegion> regions) {
    const auto width = static_cast<float>(page.gray.width()), height = static_cast<float>(page.gray.height());
    std::erase_if(lines, [&](const Line& line) {
        if (line.status != TextStatus::Auto) return false;
        Ink ink = measure_ink(page.color(), line, Count::AllInk);
        if (ink.missing()) ink = measure_ink(page.uncleaned(), line, Count::InkThatIsNotRed);
        if (ink.missing()) return true;

        const bool thin = ink.sampled >= enough_pixels && ink.share() < thin_ink;
        const bool slants = slant_of(line) > slanted;
        if (thin && (slants || line.score < doubtful_score)) return true;
        if (!lies_on_seal(line, regions)) return false;
        const Box box = polygon_box(line.polygon);
        return slants || (thin && line.score < doubtful_seal_score) ||
               is_seal_stamp_garble(line.text, box.x0, box.y0, width, height);
    });
}

}  // namespace lumora::line_style
