#include "table/ruled/broken_sides.h"

#include <algorithm>
#include <cstdlib>

namespace lumora::table {
namespace {

constexpr int same_place = 10;  // pixels at 300 dpi, as all here

bool is_broken(const RuleSegment& rule) {
    return rule.kind == RuleKind::Dashed || rule.kind == RuleKind::Dotted;
}

// Broken rules of one length below each other.
struct Grid {
    int left = 0, right = 0;
    std::vector<int> rows;
};

// Tops and bottoms of figures in a drawn table: there is a drawn rule between most of them.
bool stands_in_drawn_rows(const Grid& grid, std::span<const RuleSegment> horizontal) {
    std::ptrdiff_t parted = 0;
    for (std::size_t i = 1; i < grid.rows.size(); ++i)
        parted += std::ranges::any_of(horizontal, [&](const RuleSegment& h) {
            return h.kind == RuleKind::Solid && grid.rows[i - 1] < h.pos && h.pos < grid.rows[i] &&
                   h.start <= grid.left + same_place && grid.right - same_place <= h.end;
        });
    return 2 * parted >= std::ssize(grid.rows) - 1;
}

std::vector<Grid> find_grids(std::span<const RuleSegment> horizontal) {
    constexpr int highest_row = 500, lowest_row = 24;
    std::vector<Grid> grids;
    std::vector<RuleSegment> rules;
    std::ranges::copy_if(horizontal, std::back_inserter(rules), is_broken);
    std::ranges::stable_sort(rules, {}, &RuleSegment::pos);
    for (const RuleSegment& rule : rules) {
        const auto home = std::ranges::find_if(grids, [&](const Grid& grid) {
            return std::abs(grid.left - rule.start) <= same_place &&
                   std::abs(grid.right - rule.end) <= same_place && rule.pos - grid.rows.back() < highest_row;
        });
        if (home == grids.end())
            grids.push_back({rule.start, rule.end, {rule.pos}});
        else if (rule.pos - home->rows.back() >= lowest_row)
            home->rows.push_back(rule.pos);
    }
    std::erase_if(grids, [&](const Grid& grid) {
        return grid.rows.size() < 4 || stands_in_drawn_rows(grid, horizontal);
    });
    return grids;
}

// Whether the column's ink leads from `y0` to `y1` with no more than the gaps of a broken rule.
bool leads_down(const std::uint8_t* column, int height, int y0, int y1) {
    constexpr int widest_gap = 16;
    const auto inked = [&](int y) {  // it may lean a little
        return column[y] || column[y - height] || column[y + height];
    };
    int gap = 0, ink = 0;
    for (int y = y0; y <= y1; ++y) {
        gap = inked(y) ? 0 : gap + 1;
        ink += gap == 0;
        if (gap > widest_gap) return false;
    }
    return 5 * ink >= 2 * (y1 - y0);
}

bool is_in_text(int x, const Grid& grid, std::span<const Box> texts) {
    constexpr float margin = 6;
    const auto at = static_cast<float>(x);
    const auto top = static_cast<float>(grid.rows.front()), bottom = static_cast<float>(grid.rows.back());
    const auto cut = std::ranges::count_if(texts, [&](const Box& box) {
        const float middle = (box.y0 + box.y1) / 2;
        return middle > top && middle < bottom && box.x0 + margin < at && at < box.x1 - margin;
    });
    return 2 * cut >= std::ssize(grid.rows) - 1;
}

}  // namespace

std::vector<RuleSegment> find_broken_sides(const WiredRules& page, std::span<const Box> texts) {
    const std::vector<Grid> grids = find_grids(page.horizontal);
    if (grids.empty()) return {};
    std::vector<RuleSegment> sides;
    const int width = page.width, height = page.height;
    const std::vector<std::uint8_t> turned = preprocess::transposed(page.ink, width, height);
    for (const Grid& grid : grids) {
        const int end = std::min(grid.right + same_place, width - 1);
        for (int x = std::max(grid.left - same_place, 1); x < end; ++x) {
            const std::uint8_t* column = turned.data() + std::size_t(x) * height;
            const auto is_open = [&](std::size_t row) {
                return !leads_down(column, height, grid.rows[row - 1], grid.rows[row]);
            };
            std::size_t row = 1;
            while (row < grid.rows.size() && !is_open(row)) ++row;
            if (row == grid.rows.size() && !is_in_text(x, grid, texts))
                sides.push_back({x, grid.rows.front(), grid.rows.back(), RuleKind::Dashed});
        }
    }
    return sides;
}

}  // namespace lumora::table
