#pragma once

#include <cstdint>
#include <span>

#include "base/image.h"
#include "store/records.h"

namespace lumora::recognition {

enum class TableSigns : std::uint8_t {
    None,     // running text
    Some,     // texts beside each other, as in a letterhead too, or a rule that goes down
    Columns,  // rows of texts that may be a table without any rule
};

// Tells at little cost whether it is worth to seek tables in a picture. `lines` are sorted into rows.
[[nodiscard]] TableSigns find_table_signs(const GrayImage& picture, std::span<const Line> lines);

}  // namespace lumora::recognition
