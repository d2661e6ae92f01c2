#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

#include "base/numbers.h"
#include "base/text.h"
#include "pdf_ops/markup/text_boxes.h"

namespace lumora::pdf_ops {
namespace {

// How wide a character usually is, next to an average letter.
float weight(char32_t c) {
    constexpr std::u32string_view narrow = U"!'(),.1:;I[]`fijlrt|ÌÍìíĨĩỈỉỊị";
    constexpr std::u32string_view wide = U"%@MWmw—";
    if (is_white_space(c)) return 0.36f;
    if (narrow.contains(c)) return 0.48f;
    if (wide.contains(c)) return 1.42f;
    return (c < 0x80 || c >= 0xC0) && is_uppercase(c) ? 1.16f : 1;
}

struct Line {
    float y0 = 0;
    float y1 = 0;
    std::vector<NormRect> boxes;
};

float center_y(const NormRect& box) {
    return (box.y0 + box.y1) / 2;
}

bool stands_on(const Line& line, const NormRect& box) {
    const float line_height = std::max(line.y1 - line.y0, 0.0001f);
    const float height = std::max(box.y1 - box.y0, 0.0001f);
    const float overlap = std::min(line.y1, box.y1) - std::max(line.y0, box.y0);
    return overlap >= 0.35f * std::min(line_height, height) ||
           std::abs(center_y(box) - (line.y0 + line.y1) / 2) <= 0.55f * (line_height + height) / 2;
}

bool has_area(const NormRect& box) {
    const bool finite =
        std::isfinite(box.x0) && std::isfinite(box.y0) && std::isfinite(box.x1) && std::isfinite(box.y1);
    return finite && box.x1 > box.x0 + 0.0001f && box.y1 > box.y0 + 0.0001f;
}

NormRect on_page(const NormRect& box) {
    const auto clamped = [](float value) { return std::clamp(value, 0.0f, 1.0f); };
    return {clamped(box.x0), clamped(box.y0), clamped(box.x1), clamped(box.y1)};
}

}  // namespace

std::vector<NormRect> estimate_word_boxes_from_text(std::string_view text, const NormRect& box) {
    text = trim(text);
    const bool finite =
        std::isfinite(box.x0) && std::isfinite(box.y0) && std::isfinite(box.x1) && std::isfinite(box.y1);
    if (text.empty() || !finite || !(box.x1 > box.x0 + 0.00001f) || !(box.y1 > box.y0 + 0.00001f)) return {};

    struct Stretch {
        float start;
        float end;
    };
    std::vector<Stretch> words;
    float total = 0;
    bool in_word = false;
    for (std::size_t at = 0; at < text.size();) {
        const char32_t c = next_character(text, at);
        if (is_white_space(c)) {
            in_word = false;
        } else if (!in_word) {
            words.push_back({total, total});
            in_word = true;
        }
        total += weight(c);
        if (in_word) words.back().end = total;
    }
    if (words.size() < 2) return {box};

    std::vector<NormRect> boxes;
    for (const auto& [start, end] : words) {
        const float width = box.x1 - box.x0;
        const float x0 = std::clamp(box.x0 + width * start / total, 0.0f, 1.0f);
        const float x1 = std::clamp(box.x0 + width * end / total, 0.0f, 1.0f);
        if (x1 > x0 + 0.0001f) boxes.push_back({x0, box.y0, x1, box.y1});
    }
    return boxes;
}

std::vector<TextBox> group_boxes_into_text_lines(std::span<const NormRect> boxes) {
    std::vector<NormRect> usable;
    for (const NormRect& box : boxes)
        if (has_area(box)) usable.push_back(on_page(box));
    std::ranges::stable_sort(usable, TotalOrder{}, &NormRect::x0);
    std::ranges::stable_sort(usable, TotalOrder{}, center_y);

    std::vector<Line> lines;
    for (const NormRect& box : usable) {
        const auto found =
            std::ranges::find_if(lines, [&](const Line& line) { return stands_on(line, box); });
        Line& line = found == lines.end() ? lines.emplace_back(box.y0, box.y1) : *found;
        line.y0 = std::min(line.y0, box.y0);
        line.y1 = std::max(line.y1, box.y1);
        line.boxes.push_back(box);
    }
    std::ranges::stable_sort(lines, TotalOrder{}, [](const Line& line) { return (line.y0 + line.y1) / 2; });

    std::vector<TextBox> grouped;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        std::ranges::stable_sort(lines[i].boxes, TotalOrder{}, &NormRect::x0);
        for (const NormRect& box : lines[i].boxes) grouped.push_back({box, i});
    }
    return grouped;
}

void cut_lines_at_gaps(std::vector<TextBox>& boxes) {
    if (boxes.empty()) return;
    std::vector<float> heights;
    for (const TextBox& box : boxes) heights.push_back(std::max(box.rect.y1 - box.rect.y0, 0.005f));
    const auto middle = heights.begin() + std::ssize(heights) / 2;
    std::ranges::nth_element(heights, middle, TotalOrder{});
    const float widest_gap = std::clamp(2.2f * *middle, 0.025f, 0.1f);

    std::vector<TextBox*> order;
    for (TextBox& box : boxes) order.push_back(&box);
    std::ranges::stable_sort(order, TotalOrder{}, [](const TextBox* box) { return box->rect.x0; });
    std::ranges::stable_sort(order, {}, [](const TextBox* box) { return box->line; });
    std::uint64_t key = 0;
    std::optional<std::uint64_t> line;
    float end = 0;
    for (TextBox* box : order) {
        const bool same_line = line == box->line;
        if (!same_line || box->rect.x0 - end > widest_gap) ++key;
        end = same_line ? std::fmax(end, box->rect.x1) : box->rect.x1;
        line = box->line;
        box->line = key;
    }
}

}  // namespace lumora::pdf_ops
