#include "export/docx/print_size.h"

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "base/text.h"
#include "postprocess/word_records.h"

namespace lumora::docx {
namespace {

// From ' ' to '~', in thousandths of the size.
constexpr std::array<std::uint16_t, 95> letter_widths = {
    250, 333, 408, 500, 500, 833, 778, 180, 333, 333, 500, 564, 250, 333, 250, 278, 500, 500, 500,
    500, 500, 500, 500, 500, 500, 500, 278, 278, 564, 564, 564, 444, 921, 722, 667, 667, 722, 611,
    556, 722, 722, 333, 389, 722, 611, 889, 722, 722, 556, 722, 667, 556, 611, 722, 722, 944, 722,
    722, 611, 333, 278, 333, 469, 500, 333, 444, 500, 444, 500, 444, 333, 500, 500, 278, 278, 500,
    278, 778, 500, 500, 500, 500, 333, 389, 278, 500, 500, 722, 500, 500, 444, 480, 200, 480, 541};

constexpr float bold_is_wider = 1.05f;
constexpr float side_bearings = 0.02f;  // the ink of a word is narrower than its letters

// Dots of a form are spaced freely, and short words tell little.
bool can_be_measured(std::string_view word) {
    return count_characters(word) >= 3 && count_letters(word) == count_characters(word);
}

}  // namespace

float text_width_in_ems(std::string_view text) {
    const std::string plain = to_nfd(text);
    std::uint32_t thousandths = 0;
    for (std::size_t i = 0; i < plain.size();) {
        const char32_t c = next_character(plain, i);
        if (c >= U'\u0300' && c <= U'\u036F') continue;
        if (c >= U' ' && c <= U'~')
            thousandths += letter_widths[c - U' '];
        else
            thousandths += c == U'Đ' ? 722 : 500;
    }
    return static_cast<float>(thousandths) / 1000;
}

PrintSizes::PrintSizes(const Page& page, std::uint32_t paper_width) {
    if (page.width == 0) return;
    points_a_pixel_ = static_cast<float>(paper_width) / 20 / static_cast<float>(page.width);
    for (const Line& line : page.lines) {
        float ems = 0, pixels = 0;
        for (const WordSpan& word : collect_word_spans(line.flags)) {
            if (!can_be_measured(word.text)) continue;
            ems += text_width_in_ems(word.text) - side_bearings;
            pixels += word.box().width();
        }
        if (has_flag(line, flag::bold)) ems *= bold_is_wider;
        lines_.push_back({polygon_center(line.polygon), ems, ems > 0 ? pixels * points_a_pixel_ / ems : 0});
    }
}

std::vector<PrintSizes::MeasuredLine> PrintSizes::lines_in(const Box& box) const {
    std::vector<MeasuredLine> lines;
    std::ranges::copy_if(lines_, std::back_inserter(lines),
                         [&](const MeasuredLine& line) { return box.contains(line.center); });
    return lines;
}

std::optional<float> PrintSizes::size_in(const Box& box) const {
    constexpr float fewest_ems = 2, smallest = 5, largest = 72;
    std::vector<float> sizes;
    for (const MeasuredLine& line : lines_in(box))
        if (line.ems >= fewest_ems && line.size >= smallest && line.size <= largest)
            sizes.push_back(line.size);
    if (sizes.empty()) return std::nullopt;
    return percentile(std::move(sizes), 0.5);
}

std::optional<float> PrintSizes::step_between(const Box& above, const Box& below) const {
    const auto center_y = [](const MeasuredLine& line) { return line.center.y; };
    const std::vector<MeasuredLine> upper = lines_in(above), lower = lines_in(below);
    if (upper.empty() || lower.empty()) return std::nullopt;
    return (std::ranges::min(lower, {}, center_y).center.y - std::ranges::max(upper, {}, center_y).center.y) *
           points_a_pixel_;
}

std::optional<float> PrintSizes::line_distance_in(const Box& box) const {
    std::vector<float> heights;
    for (const MeasuredLine& line : lines_in(box)) heights.push_back(line.center.y);
    if (heights.size() < 3) return std::nullopt;
    std::ranges::stable_sort(heights, TotalOrder{});
    std::vector<float> distances;
    for (std::size_t i = 1; i < heights.size(); ++i) distances.push_back(heights[i] - heights[i - 1]);
    return percentile(std::move(distances), 0.5) * points_a_pixel_;
}

}  // namespace lumora::docx
