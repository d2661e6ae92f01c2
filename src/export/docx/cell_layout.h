#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/geometry.h"
#include "export/docx/model.h"
#include "store/records.h"

namespace lumora::docx {

// How the text of a table cell stands on the page.
class CellLayout {
  public:
    CellLayout() = default;
    // `lines`: of the cell, in any order.
    CellLayout(const Box& cell, std::vector<Line> lines);

    // In reading order.
    [[nodiscard]] const std::vector<Line>& lines() const { return lines_; }

    // The text of the cell with a line break where a new paragraph begins: an item of a list,
    // or a line that the one before it had left room for. A text that is not that of the lines
    // stays as it is.
    [[nodiscard]] std::string part_text(std::string text) const;

    // None when the text fills the cell, so that nothing can be told.
    [[nodiscard]] std::optional<Align> align() const;
    [[nodiscard]] std::optional<bool> at_top() const;

    // Pixels that the widest line leaves on each side; none for an empty cell.
    [[nodiscard]] std::optional<float> side_room() const;

  private:
    struct Row {
        Box box;
        std::string text;
    };
    [[nodiscard]] bool begins_paragraph(std::size_t row) const;

    Box cell_;
    std::vector<Line> lines_;
    std::vector<Row> rows_;  // never with an empty text
    float height_ = 0;       // of a usual row
};

}  // namespace lumora::docx
