#pragma once

#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "store/records.h"

namespace lumora {

// A figure as spreadsheets take it: "1.234.567,5" is {"1234567.5", "#.##0,0"}.
struct CellFigure {
    std::string value;  // with a point before its decimals
    std::string format;
    int language = 0;  // of the format, as Windows counts
};

// Tells the amounts in a table from what only looks like one: codes such as "0101234567", phone numbers,
// dates and the numbers of columns. Most tables write "1.234,5", some "1,234.5"; a figure that could be
// either is none.
class CellFigures {
  public:
    explicit CellFigures(const Table& table);

    [[nodiscard]] std::optional<CellFigure> figure_in(const TableCell& cell) const;

  private:
    bool english_ = false;
    std::set<std::uint64_t> code_columns_;  // "001" stands in them, so "100" is a code as well
};

}  // namespace lumora
