#include "recognition/table_signs.h"

#include <algorithm>
#include <vector>

#include "base/text.h"
#include "base/wide_loops.h"
#include "table/cells/cell_lines.h"
#include "wording/statement_text.h"

namespace lumora::recognition {
namespace {

using Row = std::vector<Line>;

// Lines of prose, and the short ones that end their paragraphs.
class ProseFinder {
  public:
    // How many of them open a row. To be asked of each row, from top to bottom.
    std::size_t count_at_start(const Row& row) {
        constexpr std::size_t prose = 25;  // letters
        std::vector<Box> found;
        for (const Line& line : row)
            if (const Box box = polygon_box(line.polygon);
                count_letters(line.text) >= prose || std::ranges::any_of(above_, [&](const Box& above) {
                    return std::abs(above.x0 - box.x0) < box.height() && box.y0 - above.y1 < box.height();
                }))
                found.push_back(box);
            else
                break;
        above_ = std::move(found);
        return above_.size();
    }

  private:
    std::vector<Box> above_;
};

// How many texts stand in each row. Lines of prose that open it side by side, as in a newspaper, are one.
std::vector<std::size_t> count_texts(const std::vector<Row>& rows) {
    std::vector<std::size_t> counts;
    ProseFinder prose;
    for (const Row& row : rows)
        counts.push_back(row.size() - std::max<std::size_t>(prose.count_at_start(row), 1) + 1);
    return counts;
}

// The least that a column of figures consists of.
bool may_be_figure(const Line& line) {
    return wording::is_dash(line.text) ||
           (count_words(line.text) <= 2 && std::ranges::any_of(line.text, is_ascii_digit));
}

// Whether an edge, dark to its right, goes straight down for `least` pixels. It may be one of dots or dashes,
// with gaps that are narrower than those between lines of text.
LUMORA_WIDE_LOOPS bool has_vertical_edge(const GrayImage& picture, int least) {
    constexpr std::uint32_t beside = 2;
    constexpr int contrast = 20;
    constexpr std::uint8_t widest_gap = 2;
    const std::uint32_t width = picture.width();
    std::vector<std::uint16_t> length(width);
    std::vector<std::uint8_t> gap_left(width);
    for (std::uint32_t y = 0; y < picture.height(); ++y) {
        const std::uint8_t* gray = picture.row(y).data();
        std::uint16_t longest = 0;
        for (std::uint32_t x = beside; x + beside < width; ++x) {
            const bool edge = gray[x - beside] >= gray[x] + contrast;
            length[x] = static_cast<std::uint16_t>(edge || gap_left[x] > 0 ? length[x] + 1 : 0);
            gap_left[x] = static_cast<std::uint8_t>(edge ? widest_gap : gap_left[x] - (gap_left[x] > 0));
            longest = std::max(longest, length[x]);
        }
        if (longest >= least) return true;
    }
    return false;
}

}  // namespace

TableSigns find_table_signs(const GrayImage& picture, std::span<const Line> lines) {
    const float row_tolerance = table::estimate_row_tolerance(lines);  // half a line's height
    const auto rows = table::group_lines_into_rows({lines.begin(), lines.end()}, row_tolerance);
    const std::vector<std::size_t> texts = count_texts(rows);
    const auto with = [&](std::size_t least) {
        return std::ranges::count_if(texts, [=](std::size_t count) { return count >= least; });
    };
    // Two columns are a letterhead or signatures, unless nearly all rows have them.
    if (with(3) >= 2 || (with(2) >= 4 && 5 * with(2) >= 4 * std::ssize(rows))) return TableSigns::Columns;
    // No letter is as high as two lines.
    if ((with(2) >= 2 && std::ranges::count_if(lines, may_be_figure) >= 2) ||
        has_vertical_edge(picture, static_cast<int>(4 * row_tolerance)))
        return TableSigns::Some;
    return TableSigns::None;
}

}  // namespace lumora::recognition
