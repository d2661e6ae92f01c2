#pragma once

#include <cstdint>
#include <string_view>

#include "layout/paragraphs/text_runs.h"
#include "store/records.h"

// How wide Times New Roman sets a text, Arial one without serifs, and Courier New that of a typewriter, in
// ems: points at a size of one point.
namespace lumora::document {

inline constexpr float blank_width_in_ems = 0.25f;

[[nodiscard]] float text_width_in_ems(std::string_view text, layout::TextStyle style = {},
                                      layout::Typeface typeface = layout::Typeface::Serif);

// What a single line takes, in twips, for a size in half-points.
[[nodiscard]] constexpr float single_line_height(std::uint64_t size) {
    return static_cast<float>(size) * 11.5f;
}

// That of a whole line; single words may stand out of it.
[[nodiscard]] layout::TextStyle line_style(const Line& line);

[[nodiscard]] layout::Typeface line_typeface(const Line& line);

// With the bold and italic words that the line has on paper.
[[nodiscard]] float line_width_in_ems(const Line& line);

// What must stand on one line at the start of a text: its first word, or "TT-" of "TT-BTC".
[[nodiscard]] std::string_view first_part(std::string_view text);

}  // namespace lumora::document
