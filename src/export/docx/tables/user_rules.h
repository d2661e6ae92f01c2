#pragma once

#include <vector>

#include "export/docx/format/model.h"
#include "store/records.h"

namespace lumora::docx {

// The rules that the user drew into a table or erased from it.
class UserRules {
  public:
    UserRules(const Page& page, const lumora::Table& table);

    // Changes the sides of a cell that they touch. A row of a merged cell has its upper side
    // only when it is the cell's first row, its lower one when it is the last.
    void apply(const TableCell& cell, bool has_top, bool has_bottom, Sides& sides) const;

  private:
    void apply_to_side(bool vertical, float position, float start, float end,
                       std::optional<Border>& border) const;

    std::vector<TableRuleEdit> edits_;
    std::vector<TableRule> effective_;
};

}  // namespace lumora::docx
