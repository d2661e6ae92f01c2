#include "table/ruled/figure_rows.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "base/text.h"
#include "wording/statement_text.h"

namespace lumora::table {
namespace {

using Boxes = std::vector<Box>;

// A number, a date or the code of a document.
bool is_figure(std::string_view text) {
    text = trim(text);
    const auto digits = std::ranges::count_if(text, is_ascii_digit);
    const bool code = digits >= 4 && digits * 2 > std::ssize(text) && !text.contains(' ');
    const bool none = wording::is_dash(text);
    return none || (digits > 0 && (code || text.find_first_not_of("0123456789.,-()%/ ") == text.npos));
}

// Several figures on one height are of one row.
void keep_one_of_each_height(Boxes& figures) {
    std::ranges::sort(figures, {}, [](const Box& box) { return box.center().y; });
    const auto same = std::ranges::unique(figures, [](const Box& above, const Box& box) {
        return box.center().y - above.center().y < 0.4f * box.height();
    });
    figures.erase(same.begin(), same.end());
}

struct Column {
    Boxes figures;
    std::size_t others = 0;
    [[nodiscard]] bool holds_figures() const { return others * 5 <= figures.size(); }
};

// The texts between two rules, also column by column.
struct Band {
    Band(const WiredGrid& grid, std::size_t row, std::span<const Line> lines)
        : columns(grid.columns.size() - 1) {
        const auto top = static_cast<float>(grid.rows[row]), bottom = static_cast<float>(grid.rows[row + 1]);
        for (const Line& line : lines) {
            const Box box = polygon_box(line.polygon);
            const Point center = box.center();
            if (center.y < top || center.y > bottom) continue;
            const auto right = std::ranges::upper_bound(grid.columns, center.x, {},
                                                        [](int edge) { return static_cast<float>(edge); });
            if (right == grid.columns.begin() || right == grid.columns.end()) continue;
            texts.push_back(box);
            Column& column = columns[static_cast<std::size_t>(right - grid.columns.begin()) - 1];
            if (is_figure(line.text))
                column.figures.push_back(box);
            else
                ++column.others;
        }
        for (Column& column : columns) keep_one_of_each_height(column.figures);
    }
    Boxes texts;
    std::vector<Column> columns;
};

// Whether most figures stand level with those of `key`.
bool agrees(const Boxes& figures, const Boxes& key) {
    constexpr std::ptrdiff_t fewest = 2;
    const auto level = std::ranges::count_if(figures, [&](const Box& box) {
        return std::ranges::any_of(key, [&](const Box& other) {
            return std::abs(other.center().y - box.center().y) < 0.4f * other.height();
        });
    });
    return level >= fewest && level * 10 >= std::ssize(figures) * 8;
}

// The figures that each stand for a row: the fullest column of nothing else, when another one confirms
// it. From top to bottom; none when there is no such column.
Boxes find_rows(const std::vector<Column>& columns) {
    constexpr std::size_t fewest_rows = 3;
    constexpr std::ptrdiff_t fewest_columns = 2;
    const Column* key = nullptr;
    for (const Column& column : columns)
        if (column.holds_figures() && (!key || column.figures.size() > key->figures.size())) key = &column;
    if (!key || key->figures.size() < fewest_rows) return {};
    const auto agreeing =
        std::ranges::count_if(columns, [&](const Column& c) { return agrees(c.figures, key->figures); });
    if (agreeing < fewest_columns) return {};
    Boxes rows = key->figures;
    std::ranges::sort(rows, {}, &Box::y0);
    return rows;
}

// The middle of the highest strip between two heights that cuts the fewest texts.
int find_cut(int top, int bottom, const Boxes& texts) {
    int best = 0, run = 0, longest = 0;
    auto fewest = std::numeric_limits<std::ptrdiff_t>::max();
    for (int y = top; y <= bottom; ++y) {
        const auto cut = std::ranges::count_if(texts, [&](const Box& box) {
            return box.y0 < static_cast<float>(y) && static_cast<float>(y) < box.y1;
        });
        if (cut < fewest) fewest = cut, longest = 0, run = 0;
        run = cut == fewest ? run + 1 : 0;
        if (run > longest) longest = run, best = y - run / 2;
    }
    return best;
}

}  // namespace

void part_rows_by_figures(WiredGrid& grid, std::span<const Line> lines) {
    std::vector<int> added;
    for (std::size_t r = 0; r + 1 < grid.rows.size(); ++r) {
        const Band band(grid, r, lines);
        const Boxes rows = find_rows(band.columns);
        for (std::size_t i = 1; i < rows.size(); ++i)
            added.push_back(find_cut(static_cast<int>(rows[i - 1].center().y),
                                     static_cast<int>(rows[i].center().y), band.texts));
    }
    std::ranges::copy(added, std::back_inserter(grid.sure_rows));
    std::ranges::copy(added, std::back_inserter(grid.rows));
    std::ranges::sort(grid.rows);
}

}  // namespace lumora::table
