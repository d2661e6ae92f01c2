#pragma once

#include <optional>

#include "layout/lines/line_view.h"

// Which lines stay paragraphs of their own.
namespace lumora::layout {

// Place and date at the right: "Hà Nội, ngày 15 tháng 3 năm 2024".
[[nodiscard]] bool is_date_line(const LineView& line, float page_width);

// A centred line that stands alone. `next` is the line after it, if any: it tells whether
// the text goes on.
[[nodiscard]] bool is_standalone_heading_line(const LineView& line, const LineView* next, float page_width);

// Going by wording; `role` is that of the layout region around the text, if any.
[[nodiscard]] bool is_section_heading(const TextFacts& text, std::optional<LayoutRole> role);

}  // namespace lumora::layout
