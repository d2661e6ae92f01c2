#include "export/xlsx_export.h"

#include <fmt/format.h>
#include <xlsxwriter.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <numeric>
#include <vector>

#include "base/file_write.h"
#include "base/numbers.h"
#include "base/text.h"
#include "export/docx/cell_layout.h"
#include "export/docx/column_widths.h"
#include "export/docx/xml.h"
#include "export/page_text.h"
#include "table/cell_lines.h"

namespace lumora {
namespace {

constexpr std::uint64_t sheet_rows = LXW_ROW_MAX;
constexpr std::uint64_t sheet_columns = LXW_COL_MAX;
constexpr std::uint8_t a4_paper = 9;
constexpr std::size_t max_cell_units = 32'767;  // UTF-16, as Excel counts

struct Formats {
    lxw_format* header;
    lxw_format* body;
};

Result<> check(lxw_error error) {
    if (error == LXW_NO_ERROR) return {};
    return fail(lxw_strerror(error));
}

// What a cell can hold of the text.
std::string cell_text(std::string_view text) {
    std::string result;
    std::size_t units = 0;
    for (std::size_t i = 0; i < text.size();) {
        const char32_t c = next_character(text, i);
        if (!docx::is_xml_character(c)) continue;
        units += c > 0xFFFF ? 2 : 1;
        if (units > max_cell_units) break;
        append_utf8(result, c);
    }
    return result;
}

// Each row of a table as one text; a sheet of its own has the cells.
std::vector<std::string> table_rows(const Table& table) {
    std::map<std::uint64_t, std::string> rows;
    for (const TableCell& cell : table.cells) {
        if (is_blank(cell.text)) continue;
        std::string& row = rows[cell.row_idx];
        if (!row.empty()) row += " | ";
        row += cell.text;
    }
    std::vector<std::string> texts;
    for (auto& [number, row] : rows) texts.push_back(std::move(row));
    return texts;
}

Result<> write_text_sheet(lxw_workbook* book, std::span<const Page> pages) {
    lxw_worksheet* sheet = workbook_add_worksheet(book, "Toàn bộ văn bản");
    if (!sheet) return fail("Không thể tạo trang tính");
    lxw_row_t row = 0;
    const auto write = [&](std::string_view text) {
        return check(worksheet_write_string(sheet, row, 0, cell_text(text).c_str(), nullptr));
    };
    for (const Page& page : pages) {
        TRY(write(fmt::format("=== TRANG {} ===", page.index + 1)));
        for (const TextPart& part : page_text(page)) {
            const std::vector<std::string> texts =
                part.table ? table_rows(page.tables[*part.table]) : std::vector{part.line};
            for (const std::string& text : texts) {
                ++row;
                TRY(write(text));
            }
        }
        row += 2;
    }
    return {};
}

// The part of the grid that a cell covers; the last row and column belong to it.
struct Range {
    std::uint64_t row, column, last_row, last_column;

    [[nodiscard]] bool overlaps(const Range& other) const {
        return row <= other.last_row && other.row <= last_row && column <= other.last_column &&
               other.column <= last_column;
    }
};

struct SheetCell {
    Range range;
    std::string text;
};

// Excel calls a workbook damaged when merged cells overlap, which a table read from a poor
// scan may well have: such a cell keeps its first place only, and cells of one place are
// written as one.
std::vector<SheetCell> place_cells(const Page& page, const Table& table) {
    // No cell reaches beyond the grid, whatever span a damaged record gives it.
    std::uint64_t rows = table.rows, columns = table.cols;
    for (const TableCell& cell : table.cells) {
        if (cell.row_idx < sheet_rows) rows = std::max(rows, cell.row_idx + 1);
        if (cell.col_idx < sheet_columns) columns = std::max(columns, cell.col_idx + 1);
    }
    rows = std::min(rows, sheet_rows);
    columns = std::min(columns, sheet_columns);

    std::vector<SheetCell> cells;
    for (const TableCell& cell : table.cells) {
        const std::uint64_t row = cell.row_idx, column = cell.col_idx;
        if (row >= rows || column >= columns) continue;
        const std::string whole = table::compose_cell_text_from_lines(page.index, table.id, cell, page.lines);
        std::string text = docx::lay_out_cell(page, table, cell).part_text(whole);
        const auto same_place = std::ranges::find_if(
            cells, [&](const SheetCell& c) { return c.range.row == row && c.range.column == column; });
        if (same_place != cells.end()) {
            same_place->text += "\n" + text;
            continue;
        }
        const auto last = [](std::uint64_t first, std::uint64_t span, std::uint64_t count) {
            return first + std::min(std::max<std::uint64_t>(span, 1), count - first) - 1;
        };
        cells.push_back({{row, column, last(row, cell.row_span, rows), last(column, cell.col_span, columns)},
                         std::move(text)});
    }
    for (SheetCell& cell : cells) {
        const bool free = std::ranges::none_of(cells, [&](const SheetCell& other) {
            return &other != &cell && other.range.overlaps(cell.range);
        });
        if (!free) cell.range = {cell.range.row, cell.range.column, cell.range.row, cell.range.column};
    }
    return cells;
}

// Of a text in a column of that many characters.
double count_lines(std::string_view text, double width) {
    double lines = 0;
    for (std::size_t begin = 0; begin <= text.size();) {
        const std::size_t end = std::min(text.find('\n', begin), text.size());
        const auto characters = static_cast<double>(count_characters(text.substr(begin, end - begin)));
        lines += std::max(std::ceil(characters / width), 1.0);
        begin = end + 1;
    }
    return lines;
}

// Not all programs make a row as high as its text, and none does for merged cells.
Result<> set_row_heights(lxw_worksheet* sheet, const std::vector<SheetCell>& cells,
                         const std::vector<double>& widths) {
    constexpr double line_height = 15, highest = 400;  // points
    std::map<std::uint64_t, double> lines;
    for (const SheetCell& cell : cells) {
        const Range& range = cell.range;
        if (range.last_row > range.row || range.last_column >= widths.size()) continue;
        const auto first = widths.begin() + static_cast<std::ptrdiff_t>(range.column);
        const auto last = widths.begin() + static_cast<std::ptrdiff_t>(range.last_column) + 1;
        const double width = std::accumulate(first, last, 0.0);
        double& most = lines[range.row];
        most = std::max(most, count_lines(cell.text, width));
    }
    for (const auto& [row, count] : lines)
        if (count > 1)
            TRY(check(worksheet_set_row(sheet, static_cast<lxw_row_t>(row),
                                        std::min(count * line_height, highest), nullptr)));
    return {};
}

// In characters, as wide as on paper, where the table stands on an A4 page.
std::vector<double> column_widths(const Page& page, const Table& table) {
    constexpr double usual = 20, least = 5, twips_a_character = 105;
    constexpr float long_side = 16838, short_side = 11906;
    const std::uint64_t columns = std::clamp<std::uint64_t>(table.cols, 1, sheet_columns);
    const float width = polygon_box(table.polygon).width();
    std::vector<double> widths(columns, usual);
    if (page.width == 0 || table.cols != columns || !(width > 0)) return widths;
    const float paper = page.width > page.height ? long_side : short_side;
    const auto total = to_integer<std::uint32_t>(width / static_cast<float>(page.width) * paper);
    const std::vector<std::uint32_t> twips = docx::compute_docx_column_widths(table, total);
    for (std::size_t i = 0; i < columns; ++i) widths[i] = std::max(twips[i] / twips_a_character, least);
    return widths;
}

Result<> write_table_sheet(lxw_workbook* book, const Formats& formats, const Page& page, const Table& table,
                           std::size_t number) {
    const std::string name = fmt::format("Trang {}-Bảng {}", page.index + 1, number);
    lxw_worksheet* sheet = workbook_add_worksheet(book, name.c_str());
    if (!sheet) return fail("Không thể tạo trang tính " + name);
    worksheet_set_paper(sheet, a4_paper);
    if (page.width > page.height) worksheet_set_landscape(sheet);
    worksheet_fit_to_pages(sheet, 1, 0);
    const std::vector<double> widths = column_widths(page, table);
    for (std::size_t i = 0; i < widths.size(); ++i) {
        const auto column = static_cast<lxw_col_t>(i);
        TRY(check(worksheet_set_column(sheet, column, column, widths[i], nullptr)));
    }
    const std::vector<SheetCell> cells = place_cells(page, table);
    TRY(set_row_heights(sheet, cells, widths));
    for (const SheetCell& cell : cells) {
        const auto [row, column, last_row, last_column] = cell.range;
        const std::string text = cell_text(cell.text);
        lxw_format* format = row == 0 ? formats.header : formats.body;
        const auto r = static_cast<lxw_row_t>(row);
        const auto c = static_cast<lxw_col_t>(column);
        if (last_row > row || last_column > column)
            TRY(check(worksheet_merge_range(sheet, r, c, static_cast<lxw_row_t>(last_row),
                                            static_cast<lxw_col_t>(last_column), text.c_str(), format)));
        else
            TRY(check(worksheet_write_string(sheet, r, c, text.c_str(), format)));
    }
    return {};
}

Formats add_formats(lxw_workbook* book) {
    const Formats formats{workbook_add_format(book), workbook_add_format(book)};
    for (lxw_format* format : {formats.header, formats.body}) {
        format_set_border(format, LXW_BORDER_THIN);
        format_set_text_wrap(format);
        format_set_align(format, LXW_ALIGN_VERTICAL_CENTER);
    }
    format_set_bold(formats.header);
    format_set_bg_color(formats.header, 0xE0E0E0);
    return formats;
}

Result<> write_workbook(std::span<const Page> pages, const std::filesystem::path& path) {
    std::unique_ptr<lxw_workbook, decltype(&lxw_workbook_free)> book(workbook_new(path.c_str()),
                                                                     lxw_workbook_free);
    if (!book) return fail(lxw_strerror(LXW_ERROR_MEMORY_MALLOC_FAILED));
    const Formats formats = add_formats(book.get());
    TRY(write_text_sheet(book.get(), pages));
    std::size_t number = 0;
    for (const Page& page : pages)
        for (const Table& table : page.tables)
            TRY(write_table_sheet(book.get(), formats, page, table, ++number));
    return check(workbook_close(book.release()));
}

}  // namespace

Result<> export_xlsx(std::span<const Page> pages, const std::filesystem::path& path) {
    auto written = write_file_atomic(
        path, [&](const std::filesystem::path& temporary) { return write_workbook(pages, temporary); });
    if (written) return {};
    const Error& error = written.error();
    return fail(fmt::format("Lỗi khi lưu file Excel {}: {}", path.string(),
                            error.causes.empty() ? error.message : error.causes.back()));
}

}  // namespace lumora
