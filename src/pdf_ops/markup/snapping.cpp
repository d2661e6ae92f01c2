#include "pdf_ops/markup/snapping.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "base/numbers.h"

namespace lumora::pdf_ops {
namespace {

struct Item {
    NormRect rect;
    std::uint64_t line = 0;
    std::optional<std::uint64_t> block;
};

// From the smallest to the largest box of each line.
using Lines = std::map<std::uint64_t, NormRect>;

struct Span {
    float from = 0;
    float to = 0;
    [[nodiscard]] float size() const { return to - from; }
};

float center_x(const NormRect& rect) {
    return (rect.x0 + rect.x1) / 2;
}

float center_y(const NormRect& rect) {
    return (rect.y0 + rect.y1) / 2;
}

// 0 inside.
float distance(float at, float from, float to) {
    return std::max({from - at, at - to, 0.0f});
}

std::vector<Item> order_items(const PageWords& words) {
    std::vector<Item> items;
    for (std::size_t i = 0; i < words.boxes.size(); ++i) {
        Item& item = items.emplace_back(words.boxes[i].rect, words.boxes[i].line);
        if (i < words.blocks.size()) item.block = words.blocks[i];
    }
    std::ranges::stable_sort(items, TotalOrder{}, [](const Item& item) { return item.rect.x0; });
    std::ranges::stable_sort(items, {}, &Item::line);
    return items;
}

Lines measure_lines(const std::vector<Item>& items) {
    Lines lines;
    for (const auto& [rect, line, block] : items) {
        NormRect& whole = lines.try_emplace(line, rect).first->second;
        whole = {std::min(whole.x0, rect.x0), std::min(whole.y0, rect.y0), std::max(whole.x1, rect.x1),
                 std::max(whole.y1, rect.y1)};
    }
    return lines;
}

float median_height(const std::vector<Item>& items) {
    std::vector<float> heights;
    for (const Item& item : items) heights.push_back(std::max(item.rect.y1 - item.rect.y0, 0.004f));
    const auto middle = heights.begin() + static_cast<std::ptrdiff_t>(heights.size() / 2);
    std::nth_element(heights.begin(), middle, heights.end(), TotalOrder{});
    return *middle;
}

// The line at a point, or next to it. With `drag`, anywhere below or above that stretch.
std::optional<std::uint64_t> find_line_for_point(const Lines& lines, Point p,
                                                 const std::optional<Span>& drag = {}) {
    std::optional<std::uint64_t> best;
    float best_score = 0;
    for (const auto& [key, line] : lines) {
        const float height = std::max(line.y1 - line.y0, 0.005f);
        const float dy = distance(p.y, line.y0, line.y1);
        if (dy > std::clamp(0.65f * height, 0.006f, 0.026f)) continue;
        const Span at = drag.value_or(Span{p.x, p.x});
        float dx = std::max({line.x0 - at.to, at.from - line.x1, 0.0f});
        if (dx <= 0.005f) dx = 0;
        if (dx > std::clamp(3 * height, 0.03f, 0.09f)) continue;
        if (dx > 0) dx += 0.04f;
        const float score = 10 * dy + dx + std::abs(center_y(line) - p.y);
        if (best && score >= best_score) continue;
        best = key;
        best_score = score;
    }
    return best;
}

std::optional<std::size_t> find_nearest_text_box(const std::vector<Item>& items, Point p) {
    std::optional<std::size_t> best;
    float best_score = 0;
    for (std::size_t i = 0; i < items.size(); ++i) {
        const NormRect& rect = items[i].rect;
        const float height = std::max(rect.y1 - rect.y0, 0.005f);
        float dy = distance(p.y, rect.y0, rect.y1);
        if (dy <= 0.15f * height) dy = 0;
        const float dx = distance(p.x, rect.x0, rect.x1);
        if (dy > std::clamp(0.9f * height, 0.01f, 0.04f)) continue;
        if (dx > std::clamp(2.5f * height, 0.025f, 0.08f)) continue;
        const float score = 0.25f * std::abs(center_y(rect) - p.y) + 2 * dx + 6 * dy;
        if (best && score >= best_score) continue;
        best = i;
        best_score = score;
    }
    return best;
}

// Neighbouring words become one rectangle, as high as their line.
std::vector<NormRect> join_to_runs(const std::vector<Item>& selected, const Lines& lines) {
    std::vector<NormRect> runs;
    const Item* first = nullptr;  // of the open run
    for (const Item& item : selected) {
        const NormRect& line = lines.at(item.line);
        const NormRect rect{item.rect.x0, line.y0, item.rect.x1, line.y1};
        if (first) {
            NormRect& run = runs.back();
            const float widest_gap = std::max(0.035f, 2.2f * std::max(0.008f, run.y1 - run.y0));
            const bool same_block = !first->block || !item.block || *first->block == *item.block;
            if (item.line == first->line && rect.x0 - run.x1 <= widest_gap && same_block) {
                run = {std::min(run.x0, rect.x0), run.y0, std::max(run.x1, rect.x1), run.y1};
                continue;
            }
        }
        runs.push_back(rect);
        first = &item;
    }
    return runs;
}

// The words of one line that the drag covers well, or else those that it touches.
std::vector<NormRect> collect_line_run_rects(const std::vector<Item>& items, const Lines& lines,
                                             std::uint64_t line, const Span& drag) {
    std::vector<Item> covered;
    std::vector<Item> touched;
    for (const Item& item : items) {
        const auto& [x0, y0, x1, y1] = item.rect;
        if (item.line != line || x1 < drag.from - 0.002f || x0 > drag.to + 0.002f) continue;
        touched.push_back(item);
        const float overlap = std::min(x1, drag.to) - std::max(x0, drag.from);
        const float center = center_x(item.rect);
        if (overlap >= std::min(0.005f, 0.18f * std::max(x1 - x0, 0.0001f)) ||
            (center >= drag.from && center <= drag.to))
            covered.push_back(item);
    }
    std::vector<Item>& selected = covered.empty() ? touched : covered;
    for (Item& item : selected) {  // a whole line that came as one box
        const float width = item.rect.x1 - item.rect.x0;
        const Span cut{std::max(item.rect.x0, drag.from), std::min(item.rect.x1, drag.to)};
        if (width <= 0.25f || drag.size() >= 0.6f * width || cut.size() <= 0.003f) continue;
        item.rect.x0 = cut.from;
        item.rect.x1 = cut.to;
    }
    return join_to_runs(selected, lines);
}

// The column of text that holds both words; none when the lines between them stand in one column.
std::optional<Span> find_common_column(const std::vector<Item>& items, const Item& first, const Item& last,
                                       float gutter) {
    std::vector<Span> words;
    for (const Item& item : items)
        if (item.line >= first.line && item.line <= last.line) words.push_back({item.rect.x0, item.rect.x1});
    std::ranges::stable_sort(words, TotalOrder{}, &Span::from);
    std::vector<Span> columns;
    for (const Span& word : words) {
        if (!columns.empty() && word.from <= columns.back().to + gutter)
            columns.back().to = std::max(columns.back().to, word.to);
        else
            columns.push_back(word);
    }
    if (columns.size() < 2) return std::nullopt;
    const auto column_of = [&](const Item& item) {
        const float x = center_x(item.rect);
        return std::ranges::find_if(
            columns, [x](const Span& c) { return x >= c.from - 0.005f && x <= c.to + 0.005f; });
    };
    const auto column = column_of(first);
    if (column == columns.end() || column != column_of(last)) return std::nullopt;
    return *column;
}

// From the word at the start to the word at the end, in reading order.
std::vector<NormRect> select_across_lines(const std::vector<Item>& items, const Lines& lines, Point start,
                                          Point end, const Span& drag, float median) {
    const auto a = find_nearest_text_box(items, start);
    const auto b = find_nearest_text_box(items, end);
    if (!a || !b) return {};
    const auto [low, high] = std::minmax(*a, *b);
    const Item& first = items[low];
    const Item& last = items[high];
    if (first.line == last.line) return collect_line_run_rects(items, lines, first.line, drag);

    const auto column = find_common_column(items, first, last, std::clamp(2.6f * median, 0.06f, 0.14f));
    const bool one_block = first.block && last.block && *first.block != 0 && *first.block == *last.block;
    std::vector<Item> selected;
    for (std::size_t i = low; i <= high; ++i) {
        const Item& item = items[i];
        if (column && (item.rect.x1 < column->from - 0.005f || item.rect.x0 > column->to + 0.005f)) continue;
        if (one_block && item.block != first.block) continue;
        selected.push_back(item);
    }
    return join_to_runs(selected, lines);
}

// How far a mark reaches from the height of a drag that no text guides.
struct Reach {
    float above;
    float below;
};

Reach reach_of(TextMarkKind kind) {
    switch (kind) {
        case TextMarkKind::StrikeThrough:
            return {0.00954f, 0.00846f};
        case TextMarkKind::Underline:
            return {0.01944f, -0.00144f};  // the drag runs under the text
        default:
            return {0.009f, 0.009f};
    }
}

std::vector<NormRect> if_visible(const NormRect& rect) {
    if (rect.x1 > rect.x0 + 0.0001f && rect.y1 > rect.y0 + 0.0001f) return {rect};
    return {};
}

Span band_at(float y, TextMarkKind kind) {
    const auto [above, below] = reach_of(kind);
    const float from = std::clamp(y - above, 0.0f, 0.999f);
    return {from, std::min(1.0f, std::max(from + 0.001f, y + below))};
}

std::vector<NormRect> mark_along_drag(TextMarkKind kind, Point start, Point end) {
    constexpr float twelve_degrees = 0.21255657f;
    constexpr float half_strip = 0.009f;
    const float dx = std::abs(end.x - start.x);
    const float dy = std::abs(end.y - start.y);
    const auto on_page = [](float value) { return std::clamp(value, 0.0f, 1.0f); };
    const auto [left, right] = std::minmax({on_page(start.x), on_page(end.x)});
    const auto [top, bottom] = std::minmax({on_page(start.y), on_page(end.y)});
    if (dx >= dy && (dx < 0.00001f || dy / dx <= twelve_degrees)) {
        const Span band = band_at(on_page(start.y), kind);
        return if_visible({left, band.from, right, band.to});
    }
    if (dy > dx && dx / dy <= twelve_degrees) {
        const float x = on_page(start.x);
        return if_visible({std::max(0.0f, x - half_strip), top, std::min(1.0f, x + half_strip), bottom});
    }
    return {};
}

std::vector<NormRect> box_of_drag(TextMarkKind kind, Point start, Point end) {
    constexpr float smallest = 0.018f;
    const auto on_page = [](float value) { return std::clamp(value, 0.0f, 1.0f); };
    NormRect box{on_page(std::min(start.x, end.x)), on_page(std::min(start.y, end.y)),
                 on_page(std::max(start.x, end.x)), on_page(std::max(start.y, end.y))};
    if (box.x1 - box.x0 < smallest) {
        box.x0 = std::max(0.0f, box.x0 - smallest / 2);
        box.x1 = std::min(1.0f, box.x1 + smallest / 2);
    }
    if (box.y1 - box.y0 < smallest) {
        const Span band = band_at(center_y(box), kind);
        box.y0 = band.from;
        box.y1 = band.to;
    }
    return if_visible(box);
}

}  // namespace

std::vector<NormRect> snap_markup_to_text_lines(const PageWords& words, Point start, Point end) {
    if (words.boxes.empty()) return {};
    const std::vector<Item> items = order_items(words);
    const Lines lines = measure_lines(items);
    const float median = median_height(items);
    const Span drag{std::min(start.x, end.x), std::max(start.x, end.x)};

    const auto at_start = find_line_for_point(lines, start);
    const auto at_end = find_line_for_point(lines, end);
    std::optional<std::uint64_t> line = at_start ? at_start : at_end;
    if (!line) line = find_line_for_point(lines, {(start.x + end.x) / 2, (start.y + end.y) / 2}, drag);
    bool one_line = at_start && at_start == at_end;
    if (line && !(at_start && at_end)) {
        const NormRect& found = lines.at(*line);
        const float slack = std::clamp(0.6f * std::max(found.y1 - found.y0, median), 0.006f, 0.028f);
        one_line = std::abs(end.y - start.y) <= slack;
    }
    if (one_line) return collect_line_run_rects(items, lines, *line, drag);
    return select_across_lines(items, lines, start, end, drag, median);
}

std::vector<NormRect> compute_smart_markup_rects(const PageWords& words, TextMarkKind kind, Point start,
                                                 Point end, bool free) {
    if (!free) {
        if (auto snapped = snap_markup_to_text_lines(words, start, end); !snapped.empty()) return snapped;
        if (auto band = mark_along_drag(kind, start, end); !band.empty()) return band;
    }
    return box_of_drag(kind, start, end);
}

}  // namespace lumora::pdf_ops
