#include "table/model/structure_decoder.h"

#include <fmt/format.h>

#include <algorithm>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace lumora::table {
namespace {

// The model's vocabulary. Between these lie the spans of 2 to 20 columns and rows.
enum Token : std::size_t {
    Start = 0,
    HeadOpen = 1,
    HeadClose = 2,
    BodyOpen = 3,
    BodyClose = 4,
    RowOpen = 5,
    RowClose = 6,
    CellOpen = 7,
    CellOpenEnd = 8,
    CellClose = 9,
    FirstColumnSpan = 10,
    FirstRowSpan = 29,
    PlainCell = 48,
    End = 49,
};
constexpr std::size_t vocabulary_size = 50;

bool is_span(std::size_t token) {
    return token >= FirstColumnSpan && token < PlainCell;
}

std::string token_text(std::size_t token) {
    constexpr std::string_view texts[] = {"",     "<thead>", "</thead>", "<tbody>", "</tbody>",
                                          "<tr>", "</tr>",   "<td",      ">",       "</td>"};
    if (token < std::size(texts)) return std::string(texts[token]);
    if (token == PlainCell) return "<td></td>";
    if (token == End) return "";
    if (token < FirstRowSpan) return fmt::format(" colspan=\"{}\"", token - FirstColumnSpan + 2);
    return fmt::format(" rowspan=\"{}\"", token - FirstRowSpan + 2);
}

struct Step {
    std::size_t token = 0;
    float score = 0;
};

// The most likely token of each step, up to the end of the table.
std::vector<Step> read_steps(std::span<const float> scores) {
    std::vector<Step> steps;
    for (std::size_t k = 0; (k + 1) * vocabulary_size <= scores.size(); ++k) {
        const auto step = scores.subspan(k * vocabulary_size, vocabulary_size);
        const auto best = std::ranges::max_element(step);
        const auto token = static_cast<std::size_t>(best - step.begin());
        if (k > 0 && token == End) break;
        steps.push_back({token, *best});
    }
    return steps;
}

// Lays the cells of the sequence into a grid, as a browser lays out HTML.
class GridBuilder {
  public:
    GridBuilder(std::span<const float> boxes, std::uint32_t width, std::uint32_t height,
                std::uint64_t page_index)
        : boxes_(boxes),
          width_(static_cast<float>(width)),
          height_(static_cast<float>(height)),
          page_index_(page_index) {}

    void open_row() { column_ = 0; }
    void close_row() { ++row_; }

    void add_cell(std::size_t step, float score, std::size_t row_span, std::size_t column_span) {
        if (taken_.size() < row_ + row_span) taken_.resize(row_ + row_span);
        while (column_ < taken_[row_].size() && taken_[row_][column_]) ++column_;
        cells_.push_back({.id = fmt::format("p{}-t01-r{}c{}", page_index_, row_, column_),
                          .row_idx = row_,
                          .col_idx = column_,
                          .row_span = row_span,
                          .col_span = column_span,
                          .polygon = polygon_at(step),
                          .score = clamp_to(score, 0.0f, 1.0f)});
        for (std::size_t r = row_; r < row_ + row_span; ++r) {
            if (taken_[r].size() < column_ + column_span) taken_[r].resize(column_ + column_span);
            std::fill_n(taken_[r].begin() + static_cast<std::ptrdiff_t>(column_), column_span, true);
        }
        column_ += column_span;
        columns_ = std::max(columns_, column_);
    }

    [[nodiscard]] std::optional<Table> finish(std::string html) && {
        const std::size_t rows = std::max(row_, taken_.size());
        if (rows < 2 || cells_.size() < 4) return std::nullopt;
        Box box = polygon_box(cells_.front().polygon);
        for (const TableCell& cell : cells_) box = united(box, polygon_box(cell.polygon));
        return Table{.id = fmt::format("p{}-tbl-slanet-1", page_index_),
                     .polygon = box_polygon(box),
                     .rows = rows,
                     .cols = columns_,
                     .html = std::move(html),
                     .cells = std::move(cells_),
                     .source = TableSource::Model};
    }

  private:
    [[nodiscard]] Polygon polygon_at(std::size_t step) const {
        Polygon polygon{};
        if ((step + 1) * 8 > boxes_.size()) return polygon;
        const float side = std::max(width_, height_);
        for (std::size_t i = 0; i < 4; ++i)
            polygon[i] = {clamp_to(boxes_[step * 8 + i * 2] * side, 0.0f, width_),
                          clamp_to(boxes_[step * 8 + i * 2 + 1] * side, 0.0f, height_)};
        return polygon;
    }

    std::span<const float> boxes_;
    float width_;
    float height_;
    std::uint64_t page_index_;
    std::size_t row_ = 0;
    std::size_t column_ = 0;
    std::size_t columns_ = 0;
    std::vector<std::vector<bool>> taken_;
    std::vector<TableCell> cells_;
};

}  // namespace

std::optional<Table> decode_table_structure(const StructureOutput& output, std::uint32_t image_width,
                                            std::uint32_t image_height, std::uint64_t page_index) {
    const std::vector<Step> steps = read_steps(output.scores);
    GridBuilder grid(output.boxes, image_width, image_height, page_index);
    std::string html = "<table>";
    for (std::size_t k = 0; k < steps.size(); ++k) {
        const Step& opening = steps[k];
        const std::size_t opened_at = k;
        html += token_text(opening.token);
        if (opening.token == RowOpen) grid.open_row();
        if (opening.token == RowClose) grid.close_row();
        if (opening.token == PlainCell) grid.add_cell(k, opening.score, 1, 1);
        if (opening.token != CellOpen) continue;
        std::size_t row_span = 1;
        std::size_t column_span = 1;
        while (k + 1 < steps.size() && (is_span(steps[k + 1].token) || steps[k + 1].token == CellOpenEnd)) {
            const std::size_t token = steps[++k].token;
            html += token_text(token);
            if (token >= FirstRowSpan)
                row_span = token - FirstRowSpan + 2;
            else if (token >= FirstColumnSpan)
                column_span = token - FirstColumnSpan + 2;
        }
        grid.add_cell(opened_at, opening.score, row_span, column_span);
    }
    return std::move(grid).finish(html + "</table>");
}

}  // namespace lumora::table
