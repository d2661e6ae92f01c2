#include "layout/paragraphs/reading_order.h"

#include <algorithm>
#include <numeric>

#include "base/percentile_of.h"
#include "base/rows.h"

namespace lumora::layout {
namespace {

using Positions = std::vector<std::size_t>;

// Cuts the page along empty strips and full lines, again and again, until one visual line is left.
class PageCutter {
  public:
    explicit PageCutter(std::span<const Box> boxes) : boxes_(boxes) {}

    void append_in_order(Positions subset, Positions& result) const {
        if (subset.empty()) return;
        const Measures m = measure(subset);
        std::vector<Positions> parts = split(subset, &Box::x0, &Box::x1, m.column_gap);
        if (std::ranges::count_if(parts, [](const Positions& column) { return column.size() >= 2; }) < 2)
            parts = split(subset, &Box::y0, &Box::y1, m.row_gap);
        if (parts.size() < 2) parts = peel_full_width(subset, m);
        if (parts.size() < 2) return append_visual_lines(std::move(subset), result);
        for (Positions& part : parts) append_in_order(std::move(part), result);
    }

  private:
    struct Measures {
        float column_gap, row_gap, full_width;
    };

    Measures measure(const Positions& subset) const {
        Box all = boxes_[subset.front()];
        for (const std::size_t i : subset) all = united(all, boxes_[i]);
        const float usual = percentile_of(subset, 0.5, [&](std::size_t i) { return boxes_[i].height(); });
        const float height = std::max(usual, 12.0f), width = std::max(all.width(), 1.0f);
        return {std::max({1.2f * height, 0.03f * width, 20.0f}), std::max(1.2f * height, 18.0f),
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

    // Full-width lines above and below columns that they hold together; empty when there
    // are none, or no columns between them.
    std::vector<Positions> peel_full_width(const Positions& subset, const Measures& m) const {
        Positions sorted = subset;
        std::ranges::stable_sort(sorted, {}, [&](std::size_t i) { return boxes_[i].y0; });
        const auto narrow = [&](std::size_t i) { return !(boxes_[i].width() >= m.full_width); };
        const auto first = std::ranges::find_if(sorted, narrow);
        const auto last = std::find_if(sorted.rbegin(), std::make_reverse_iterator(first), narrow).base();
        if (last - first < 2 || last - first == std::ssize(sorted)) return {};
        Positions middle(first, last);
        if (split(middle, &Box::x0, &Box::x1, m.column_gap).size() < 2) return {};
        return {Positions(sorted.begin(), first), std::move(middle), Positions(last, sorted.end())};
    }

    void append_visual_lines(Positions subset, Positions& result) const {
        const auto box_of = [&](std::size_t i) -> const Box& { return boxes_[i]; };
        for (const Positions& row : group_into_rows(std::move(subset), box_of))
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
