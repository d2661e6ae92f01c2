#pragma once

#include <string_view>

#include "store/records.h"

// What a region of the role Figure shows is told by its label, which it gets when the page is recognised.
// Those that users draw have manual_image_label.
namespace lumora {

// A photograph, a chart, a plan, a code: the words in it are a part of it.
inline constexpr std::string_view picture_label = "picture";
// One in a cell of a table.
inline constexpr std::string_view cell_picture_label = "cell-picture";
// A formula, since lines of text can't hold it.
inline constexpr std::string_view formula_label = "formula-image";
// A signature, or a drawing under text that stays text.
inline constexpr std::string_view ink_label = "ink";

}  // namespace lumora
