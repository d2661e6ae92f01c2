#include "layout/lines/row_geometry.h"

#include <algorithm>

namespace lumora::layout {

namespace {

struct Gap {
    float width = 0;
    float middle = 0;
};

// Between texts, from left to right.
std::vector<Gap> find_gaps(std::vector<Box> texts, float least) {
    std::ranges::stable_sort(texts, {}, &Box::x0);
    std::vector<Gap> gaps;
    float right = texts.empty() ? 0 : texts.front().x1;
    for (const Box& text : texts) {
        if (text.x0 - right >= least) gaps.push_back({text.x0 - right, (text.x0 + right) / 2});
        right = std::max(right, text.x1);
    }
    return gaps;
}

std::vector<Box> boxes_of(const LineList& lines) {
    std::vector<Box> boxes;
    for (const LineView* line : lines) boxes.push_back(line->box);
    return boxes;
}

}  // namespace

std::vector<float> find_gutters(std::vector<Box> texts, float least_gap) {
    std::vector<float> gutters;
    for (const Gap& gap : find_gaps(std::move(texts), least_gap)) gutters.push_back(gap.middle);
    return gutters;
}

std::size_t column_of(const Box& text, const std::vector<float>& gutters) {
    return static_cast<std::size_t>(std::ranges::upper_bound(gutters, text.center().x) - gutters.begin());
}

std::optional<float> find_column_gap(const LineList& lines, float min_gap, float page_width) {
    std::vector<Gap> gaps = find_gaps(boxes_of(lines), min_gap);
    std::erase_if(gaps, [&](const Gap& gap) {
        return gap.middle <= 0.25f * page_width || gap.middle >= 0.75f * page_width;
    });
    if (gaps.empty()) return std::nullopt;
    return std::ranges::max(gaps, {}, &Gap::width).middle;
}

std::vector<LineList> split_at_gaps(const LineList& lines, float least_gap) {
    const std::vector<float> gutters = find_gutters(boxes_of(lines), least_gap);
    std::vector<LineList> columns(gutters.size() + 1);
    for (const LineView* line : lines) columns[column_of(line->box, gutters)].push_back(line);
    return columns;
}

std::vector<Row> build_rows(LineList lines) {
    std::vector<Row> rows;
    const auto box_of = [](const LineView* line) -> const Box& { return line->box; };
    for (LineList& row : group_into_rows(std::move(lines), box_of))
        rows.emplace_back().lines = std::move(row);
    return rows;
}

std::vector<LineList> column_rows(LineList lines) {
    std::vector<LineList> rows;
    for (Row& row : build_rows(std::move(lines))) {
        // Lines of small print can touch the ones below.
        const auto on_each_other = [](const LineView* a, const LineView* b) { return b->box.x0 < a->box.x1; };
        if (std::ranges::adjacent_find(row.lines, on_each_other) == row.lines.end()) {
            rows.push_back(std::move(row.lines));
            continue;
        }
        sort_by_top(row.lines);
        for (const LineView* line : row.lines) rows.push_back({line});
    }
    return rows;
}

LineList in_column_order(LineList lines) {
    LineList ordered;
    for (const LineList& row : column_rows(std::move(lines)))
        ordered.insert(ordered.end(), row.begin(), row.end());
    return ordered;
}

}  // namespace lumora::layout
