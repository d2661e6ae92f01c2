#include "layout/paragraphs/row_geometry.h"

#include <algorithm>

namespace lumora::layout {

bool share_a_row(const Box& a, const Box& b) {
    const float smaller = std::min(std::max(a.height(), 1.0f), std::max(b.height(), 1.0f));
    return shared_length(a.y0, a.y1, b.y0, b.y1) > 0.25f * smaller;
}

std::optional<float> find_column_gap(const LineList& lines, float min_gap, float page_width) {
    std::optional<float> split;
    float widest = min_gap, right = lines.front()->box.x1;
    for (const LineView* line : lines) {
        const float gap = line->box.x0 - right, middle = (line->box.x0 + right) / 2;
        const bool central = middle > 0.25f * page_width && middle < 0.75f * page_width;
        if (central && (split ? gap > widest : gap >= widest)) {
            split = middle;
            widest = gap;
        }
        right = std::max(right, line->box.x1);
    }
    return split;
}

std::vector<LineList> split_at_gaps(LineList lines, float least_gap) {
    std::ranges::stable_sort(lines, {}, [](const LineView* line) { return line->box.x0; });
    std::vector<LineList> groups;
    float right = 0;
    for (const LineView* line : lines) {
        if (groups.empty() || line->box.x0 > right + least_gap) groups.emplace_back();
        groups.back().push_back(line);
        right = std::max(right, line->box.x1);
    }
    return groups;
}

std::vector<Row> build_rows(LineList lines) {
    std::ranges::stable_sort(lines, {}, [](const LineView* line) { return line->box.y0; });
    std::vector<Row> rows;
    Box span;  // of the last row
    for (const LineView* line : lines) {
        const bool joins = !rows.empty() && share_a_row(span, line->box);
        if (!joins) rows.emplace_back();
        span = joins ? united(span, line->box) : line->box;
        rows.back().lines.push_back(line);
    }
    for (Row& row : rows)
        std::ranges::stable_sort(row.lines, {}, [](const LineView* line) { return line->box.x0; });
    return rows;
}

LineList in_column_order(LineList lines) {
    LineList ordered;
    for (Row& row : build_rows(std::move(lines))) {
        // Lines of small print can touch the ones below.
        const auto on_each_other = [](const LineView* a, const LineView* b) { return b->box.x0 < a->box.x1; };
        if (std::ranges::adjacent_find(row.lines, on_each_other) != row.lines.end())
            std::ranges::stable_sort(row.lines, {}, [](const LineView* line) { return line->box.y0; });
        ordered.insert(ordered.end(), row.lines.begin(), row.lines.end());
    }
    return ordered;
}

}  // namespace lumora::layout
