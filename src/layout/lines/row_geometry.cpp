#include "layout/lines/row_geometry.h"

#include <algorithm>

namespace lumora::layout {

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

std::vector<LineList> split_into_columns(const LineList& lines, float least_gap) {
    constexpr std::size_t lines_for_each_stray = 40;
    const std::ptrdiff_t most_strays = std::ssize(lines) / std::ptrdiff_t{lines_for_each_stray};
    std::vector<std::pair<float, int>> edges;
    for (const LineView* line : lines) {
        edges.emplace_back(line->box.x0, 1);
        edges.emplace_back(line->box.x1, -1);
    }
    std::ranges::sort(edges);
    std::vector<float> ends;  // of the columns, each in the middle of a gap
    std::ptrdiff_t covering = 0;
    float emptied = edges.empty() ? 0 : edges.front().first;
    bool inside = false;
    for (const auto& [x, change] : edges) {
        covering += change;
        if (inside && covering <= most_strays) {
            emptied = x;
            inside = false;
        } else if (!inside && covering > most_strays) {
            if (x - emptied > least_gap) ends.push_back((x + emptied) / 2);
            inside = true;
        }
    }
    std::vector<LineList> columns(ends.size() + 1);
    for (const LineView* line : lines)
        columns[static_cast<std::size_t>(std::ranges::upper_bound(ends, line->center_x()) - ends.begin())]
            .push_back(line);
    std::erase_if(columns, [](const LineList& column) { return column.empty(); });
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
        std::ranges::stable_sort(row.lines, {}, [](const LineView* line) { return line->box.y0; });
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
