#include "table/cells/broken_rules.h"

#include <algorithm>

#include "base/numbers.h"
#include "table/cells/cell_image.h"

namespace lumora::table {
namespace {

constexpr int reach = 6;  // pixels that a rule may lie beside the cell's side

// Stretches of thin ink across a side of a cell, one for each pixel along it.
class Side {
  public:
    Side(const RgbImage& page, int paper, bool horizontal, float at, float start, float end)
        : page_(page), limit_(paper - 40), horizontal_(horizontal), at_(to_integer<int>(at)) {
        const int along = static_cast<int>(horizontal ? page.width() : page.height());
        start_ = std::clamp(to_integer<int>(start), 0, along);
        end_ = std::clamp(to_integer<int>(end), start_, along);
    }

    // Calls `visit(first, end)` with the places across the side that hold ink.
    template <typename Visit>
    void each(int along, Visit&& visit) const {
        constexpr int thickest = 8;
        const int size = static_cast<int>(horizontal_ ? page_.height() : page_.width());
        const int last = std::min(at_ + reach, size - 1);
        for (int across = std::max(at_ - reach, 0); across <= last; ++across) {
            if (!dark(along, across)) continue;
            int first = across, end = across;
            while (first > 0 && across - first <= thickest && dark(along, first - 1)) --first;
            while (end < size && end - across <= thickest && dark(along, end)) ++end;
            if (end - first <= thickest) visit(first, end);
            across = end;
        }
    }

    [[nodiscard]] float coverage() const {
        int inked = 0;
        for (int along = start_; along < end_; ++along) {
            bool any = false;
            each(along, [&](int, int) { any = true; });
            inked += any;
        }
        return end_ > start_ ? static_cast<float>(inked) / static_cast<float>(end_ - start_) : 0;
    }

    void erase(RgbImage& image, const std::array<std::uint8_t, 3>& paper) const {
        constexpr int blur = 2;
        const int size = static_cast<int>(horizontal_ ? page_.height() : page_.width());
        for (int along = start_; along < end_; ++along)
            each(along, [&](int first, int end) {
                for (int across = std::max(first - blur, 0); across < std::min(end + blur, size); ++across)
                    std::ranges::copy(
                        paper, horizontal_ ? &image.row(across)[3 * along] : &image.row(along)[3 * across]);
            });
    }

  private:
    [[nodiscard]] bool dark(int along, int across) const {
        const std::uint8_t* p = horizontal_ ? &page_.row(across)[3 * along] : &page_.row(along)[3 * across];
        return gray_level(p[0], p[1], p[2]) < limit_;
    }

    const RgbImage& page_;
    int limit_;
    bool horizontal_;
    int at_, start_ = 0, end_ = 0;
};

std::array<std::uint8_t, 3> paper_of(const RgbImage& page, const Table& table) {
    return estimate_background_colour(
        cut_out(page, pixels_of(polygon_box(table.polygon), page.width(), page.height())));
}

template <typename Visit>
void each_side(const RgbImage& page, const Table& table, int paper, Visit&& visit) {
    for (const TableCell& cell : table.cells) {
        const Box box = polygon_box(cell.polygon);
        for (const float y : {box.y0, box.y1}) visit(Side(page, paper, true, y, box.x0, box.x1));
        for (const float x : {box.x0, box.x1}) visit(Side(page, paper, false, x, box.y0, box.y1));
    }
}

}  // namespace

bool has_broken_rules(const RgbImage& page, const Table& table) {
    constexpr float least = 0.25f, most = 0.9f;
    const auto [r, g, b] = paper_of(page, table);
    int broken = 0, all = 0;
    each_side(page, table, gray_level(r, g, b), [&](const Side& side) {
        const float coverage = side.coverage();
        broken += coverage > least && coverage < most;
        ++all;
    });
    return 2 * broken > all;
}

RgbImage erase_cell_sides(const RgbImage& page, const Table& table) {
    RgbImage result = page.clone();
    const auto paper = paper_of(page, table);
    each_side(page, table, gray_level(paper[0], paper[1], paper[2]),
              [&](const Side& side) { side.erase(result, paper); });
    return result;
}

}  // namespace lumora::table
