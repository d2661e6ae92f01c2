#pragma once

#include <optional>
#include <span>

#include "export/docx/tables/cell_layout.h"

namespace lumora::docx {

// How the texts of a column stand, which all of them tell together: their cells may have no sides on paper,
// or no room beside the text.
class ColumnAlign {
  public:
    ColumnAlign() = default;
    // `texts`: from top to bottom, without `heading`, which may be null.
    ColumnAlign(std::span<const CellLayout* const> texts, const CellLayout* heading);

    // None where nothing can be told.
    [[nodiscard]] std::optional<Align> usual() const { return usual_; }

    // What most texts seem to do, each in its own cell.
    [[nodiscard]] std::optional<Align> likely() const { return likely_; }

    // Whether the text stands as the others do.
    [[nodiscard]] bool holds(const CellLayout& text) const;

  private:
    std::optional<Align> usual_, likely_;
    float place_ = 0;
};

}  // namespace lumora::docx
