#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

struct zip;

// Reads names for files out of one column of an Excel workbook. Texts of cells come as they are stored:
// numbers and dates without their format.
namespace lumora::gui {

struct XlsxSheet {
    std::string name;
    std::string part_path;  // in the package
};

struct XlsxWorkbook {
    std::vector<XlsxSheet> sheets;  // never empty
    std::vector<std::string> shared_strings;
    std::shared_ptr<zip> package;  // not for two threads at a time
};

struct SheetCells {
    std::vector<std::string> columns;                                  // that hold any text: A to Z, AA, ...
    std::map<std::uint64_t, std::map<std::string, std::string>> rows;  // from 1; without blank cells
};

[[nodiscard]] Result<XlsxWorkbook> open_xlsx_workbook(const std::filesystem::path& path);
[[nodiscard]] Result<SheetCells> read_sheet_cells(const XlsxWorkbook& workbook, std::size_t sheet);

// One for each row between the first and the last that the column fills, empty where a cell is blank.
[[nodiscard]] std::vector<std::string> names_from_column(const SheetCells& cells, const std::string& column,
                                                         bool skip_header_row);

}  // namespace lumora::gui
