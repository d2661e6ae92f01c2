#include "export/xlsx_export.h"

#include <fmt/format.h>
#include <xlsxwriter.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <map>
#include <memory>
#include <vector>

#include "base/file_write.h"
#include "base/text.h"
#include "document/reading_order.h"
#include "export/docx/format/xml.h"
#include "table/cells/cell_lines.h"

namespace lumora {
namespace {

constexpr std::uint64_t sheet_rows = LXW_ROW_MAX;
constexpr std::uint64_t sheet_columns = LXW_COL_MAX;
constexpr std::size_t max_cell_units = 32'767;  // UTF-16, as Excel counts

// For each TextTurn.
using TurnedFormats = std::array<lxw_format*, 3>;

struct Formats {
    TurnedFormats header;
    TurnedFormats body;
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

Result<> write_text_sheet(lxw_workbook* book, std::span<const Page> pages, const ExportProgress& progress) {
    lxw_worksheet* sheet = workbook_add_worksheet(book, "Toàn bộ văn bản");
    if (!sheet) return fail("Không thể tạo trang tính");
    lxw_row_t row = 0;
    const auto write = [&](std::string_view text) {
        return check(worksheet_write_string(sheet, row, 0, cell_text(text).c_str(), nullptr));
    };
    std::size_t done = 0;
    for (const Page& page : pages) {
        if (progress) TRY(progress(done++));
        TRY(write(fmt::format("=== TRANG {} ===", page.index + 1)));
        for (const Line* line : document::lines_in_reading_order(page)) {
            ++row;
            TRY(write(line->text));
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
    TextTurn turn;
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
        std::string text = table::compose_cell_text_from_lines(page.index, table.id, cell, page.lines);
        const auto same_place = std::ranges::find_if(
            cells, [&](const SheetCell& c) { return c.range.row == row && c.range.column == column; });
        if (same_place != cells.end()) {
            same_place->text += "\n" + text;
            continue;
        }
        const auto last = [](std::uint64_t first, std::uint64_t span, std::uint64_t count) {
            return first + std::min(std::max<std::uint64_t>(span, 1), count - first) - 1;
        };
        cells.push_back(
            {{row, column, last(row, cell.row_span, rows), last(column, cell.col_span, columns)},
             std::move(text),
             table::common_turn(table::collect_lines_in_cell(page.index, table.id, cell, page.lines))});
    }
    for (SheetCell& cell : cells) {
        const bool free = std::ranges::none_of(cells, [&](const SheetCell& other) {
            return &other != &cell && other.range.overlaps(cell.range);
        });
        if (!free) cell.range = {cell.range.row, cell.range.column, cell.range.row, cell.range.column};
    }
    return cells;
}

// That a turned text needs, in points.
double turned_height(std::string_view text) {
    constexpr double letter = 6.5, margin = 8, most = 400;
    return std::min(letter * static_cast<double>(count_characters(text)) + margin, most);
}

Result<> write_table_sheet(lxw_workbook* book, const Formats& formats, const Page& page, const Table& table,
                           std::size_t number) {
    const std::string name = fmt::format("Trang {}-Bảng {}", page.index + 1, number);
    lxw_worksheet* sheet = workbook_add_worksheet(book, name.c_str());
    if (!sheet) return fail("Không thể tạo trang tính " + name);
    std::map<std::uint64_t, double> turned_rows;  // their heights in points
    for (const SheetCell& cell : place_cells(page, table)) {
        const auto [row, column, last_row, last_column] = cell.range;
        const std::string text = cell_text(cell.text);
        lxw_format* format = (row == 0 ? formats.header : formats.body)[static_cast<std::size_t>(cell.turn)];
        if (cell.turn != TextTurn::None && last_row == row) {
            double& height = turned_rows[row];
            height = std::max(height, turned_height(text));
        }
        const auto r = static_cast<lxw_row_t>(row);
        const auto c = static_cast<lxw_col_t>(column);
        if (last_row > row || last_column > column)
            TRY(check(worksheet_merge_range(sheet, r, c, static_cast<lxw_row_t>(last_row),
                                            static_cast<lxw_col_t>(last_column), text.c_str(), format)));
        else
            TRY(check(worksheet_write_string(sheet, r, c, text.c_str(), format)));
    }
    for (const auto& [row, height] : turned_rows)
        TRY(check(worksheet_set_row(sheet, static_cast<lxw_row_t>(row), height, nullptr)));
    const std::uint64_t columns = std::clamp<std::uint64_t>(table.cols, 1, sheet_columns);
    return check(worksheet_set_column(sheet, 0, static_cast<lxw_col_t>(columns - 1), 20, nullptr));
}

Formats add_formats(lxw_workbook* book) {
    Formats formats;
    for (const TextTurn turn : {TextTurn::None, TextTurn::Up, TextTurn::Down}) {
        lxw_format* const header = formats.header[static_cast<std::size_t>(turn)] = workbook_add_format(book);
        lxw_format* const body = formats.body[static_cast<std::size_t>(turn)] = workbook_add_format(book);
        for (lxw_format* format : {header, body}) {
            format_set_border(format, LXW_BORDER_THIN);
            if (turn == TextTurn::None) continue;
            format_set_rotation(format, turn == TextTurn::Up ? 90 : -90);
            format_set_align(format, LXW_ALIGN_CENTER);
            format_set_align(format, LXW_ALIGN_VERTICAL_CENTER);
        }
        format_set_bold(header);
        format_set_bg_color(header, 0xE0E0E0);
    }
    return formats;
}

Result<> write_workbook(std::span<const Page> pages, const std::filesystem::path& path,
                        const ExportProgress& progress) {
    std::unique_ptr<lxw_workbook, decltype(&lxw_workbook_free)> book(workbook_new(path.c_str()),
                                                                     lxw_workbook_free);
    if (!book) return fail(lxw_strerror(LXW_ERROR_MEMORY_MALLOC_FAILED));
    const Formats formats = add_formats(book.get());
    TRY(write_text_sheet(book.get(), pages, progress));
    std::size_t number = 0;
    for (const Page& page : pages)
        for (const Table& table : page.tables)
            TRY(write_table_sheet(book.get(), formats, page, table, ++number));
    errno = 0;
    const lxw_error closed = workbook_close(book.release());
    if (closed != LXW_NO_ERROR && errno != 0) return std::unexpected(system_error(errno));
    TRY(check(closed));
    return progress ? progress(pages.size()) : Result<>();
}

}  // namespace

Result<> export_xlsx(std::span<const Page> pages, const std::filesystem::path& path,
                     const ExportProgress& progress) {
    auto written = write_file_atomic(path, [&](const std::filesystem::path& temporary) {
        return write_workbook(pages, temporary, progress);
    });
    if (written || written.error().cancelled) return written;
    const Error& error = written.error();
    return fail(fmt::format("Lỗi khi lưu file Excel {}: {}", path.string(),
                            error.causes.empty() ? error.message : error.causes.back()));
}

}  // namespace lumora
