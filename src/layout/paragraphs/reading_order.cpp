#include "layout/paragraphs/reading_order.h"

#include <algorithm>
#include <numeric>

#include "base/percentile_of.h"
#include "base/rows.h"

namespace lumora::layout {
namespace {

using Positions = std::vector<std::size_t>;

// Cuts the page along empty strips, again and again, until one visual line is left.
class PageCutter {
  public:
    explicit PageCutter(std::span<const Box> boxes) : boxes_(boxes) {}

    void append_in_order(Positions subset, Positions& result) const {
        if (subset.size() <= 1) {
            result.insert(result.end(), subset.begin(), subset.end());
            return;
        }
        const Measures m = measure(subset);
        auto columns = split(subset, &Box::x0, &Box::x1, m.column_gap);
        const auto long_columns =
            std::ranges::count_if(columns, [](const Positions& column) { return column.size() >= 2; });
        if (long_columns >= 2) return append_groups(std::move(columns), result);
        if (auto rows = split(subset, &Box::y0, &Box::y1, m.row_gap); rows.size() > 1)
            return append_groups(std::move(rows), result);
        if (auto parts = peel_full_width(subset, m); !parts.empty())
            return append_groups(std::move(parts), result);
        if (columns.size() > 1) return append_groups(std::move(columns), result);
        append_visual_lines(std::move(subset), m.line_height, result);
    }

  private:
    struct Measures {
        float line_height, column_gap, row_gap, full_width;
    };

    Measures measure(const Positions& subset) const {
        float left = boxes_[subset.front()].x0, right = boxes_[subset.front()].x1;
        for (const std::size_t i : subset) {
            left = std::min(left, boxes_[i].x0);
            right = std::max(right, boxes_[i].x1);
        }
        const float usual = percentile_of(subset, 0.5, [&](std::size_t i) { return boxes_[i].height(); });
        const float height = std::max(usual, 12.0f), width = std::max(right - left, 1.0f);
        return {height, std::max({1.2f * height, 0.03f * width, 20.0f}), std::max(1.2f * height, 18.0f),
                0.65f * width};
    }

    // Groups between which a strip wider than `gap` is empty; one group when there is none.
    std::vector<Positions> split(Positions subset, float Box::*low, float Box::*high, float gap) const {
        std::ranges::stable_sort(subset, {}, [&](std::size_t i) { return boxes_[i].*low; });
        std::vector<Positions> groups;
        float far = 0;
        for (const std::size_t i : subset) {
            const bool apart = groups.empty() || boxes_[i].*low > far + gap;
            if (apart) groups.emplace_back();
            far = apart ? boxes_[i].*high : std::max(far, boxes_[i].*high);
            groups.back().push_back(i);
        }
        return groups;
    }

    void append_groups(std::vector<Positions> groups, Positions& result) const {
        for (Positions& group : groups) append_in_order(std::move(group), result);
    }

    void sort_by(Positions& subset, float Box::*first, float Box::*second) const {
        std::ranges::sort(subset, [&](std::size_t a, std::size_t b) {
            const auto order = std::strong_order(boxes_[a].*first, boxes_[b].*first);
            if (order != 0) return order < 0;
            const auto next = std::strong_order(boxes_[a].*second, boxes_[b].*second);
            return next != 0 ? next < 0 : a < b;
        });
    }

    // Full-width lines above and below columns that they hold together; empty when there
    // are none, or no columns between them.
    std::vector<Positions> peel_full_width(const Positions& subset, const Measures& m) const {
        if (subset.size() < 4) return {};
        Positions sorted = subset;
        sort_by(sorted, &Box::y0, &Box::x0);
        const auto narrow = [&](std::size_t i) { return !(boxes_[i].width() >= m.full_width); };
        const auto first = std::ranges::find_if(sorted, narrow);
        const auto last = std::find_if(sorted.rbegin(), std::make_reverse_iterator(first), narrow).base();
        const bool peels = first != sorted.begin() || last != sorted.end();
        if (!peels || last - first < 2) return {};
        Positions middle(first, last);
        if (split(middle, &Box::x0, &Box::x1, m.column_gap).size() < 2) return {};
        return {Positions(sorted.begin(), first), std::move(middle), Positions(last, sorted.end())};
    }

    void append_visual_lines(Positions subset, float line_height, Positions& result) const {
        const auto joins = [&](const Positions& row, std::size_t i) {
            const Box &first = boxes_[row.front()], &box = boxes_[i];
            return box.y0 - first.y0 <= 0.4f * line_height || share_a_row(first, box, 0.55f);
        };
        for (const Positions& row : group_into_rows(
                 std::move(subset), [&](std::size_t i) { return boxes_[i].y0; },
                 [&](std::size_t i) { return boxes_[i].x0; }, joins))
            result.insert(result.end(), row.begin(), row.end());
    }

    std::span<const Box> boxes_;
};

}  // namespace

std::vector<std::size_t> compute_reading_order_all(std::span<const Box> boxes) {
    Positions all(boxes.size());
    std::iota(all.begin(), all.end(), std::size_t{0});
    Positions result;
    result.reserve(all.size());
    PageCutter(boxes).append_in_order(std::move(all), result);
    return result;
}

}  // namespace lumora::layout
