#include "recognition/table_signs.h"

#include <algorithm>
#include <vector>

#include "base/text.h"
#include "table/cells/cell_lines.h"

namespace lumora::recognition {
namespace {

// How many texts stand in a row. Lines of prose that open it side by side, as in a newspaper, are one.
std::size_t count_texts(const std::vector<Line>& row) {
    constexpr std::size_t prose = 25;  // letters
    const auto is_short = [](const Line& line) { return count_letters(line.text) < prose; };
    const auto columns = static_cast<std::size_t>(std::ranges::find_if(row, is_short) - row.begin());
    return row.size() - (columns > 1 ? columns - 1 : 0);
}

// Whether an edge, dark to its right, goes straight down for `least` pixels.
bool has_vertical_edge(const GrayImage& picture, int least) {
    constexpr std::uint32_t beside = 2;
    constexpr int contrast = 20;
    const std::uint32_t width = picture.width();
    std::vector<std::uint16_t> length(width);
    for (std::uint32_t y = 0; y < picture.height(); ++y) {
        const std::uint8_t* gray = picture.row(y).data();
        std::uint16_t longest = 0;
        for (std::uint32_t x = beside; x < width; ++x) {
            const bool edge = gray[x - beside] >= gray[x] + contrast;
            length[x] = static_cast<std::uint16_t>(edge ? length[x] + 1 : 0);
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
    const auto with = [&](std::size_t texts) {
        return std::ranges::count_if(rows, [=](const auto& row) { return count_texts(row) >= texts; });
    };
    // Two columns are a letterhead or signatures, unless nearly all rows have them.
    if (with(3) >= 2 || (with(2) >= 4 && 5 * with(2) >= 4 * std::ssize(rows))) return TableSigns::Columns;
    // No letter is as high as two lines.
    if (with(2) >= 2 || has_vertical_edge(picture, static_cast<int>(4 * row_tolerance)))
        return TableSigns::Some;
    return TableSigns::None;
}

}  // namespace lumora::recognition
