#pragma once

#include <array>
#include <cstdint>

#include "store/paper_size.h"

namespace lumora::pdf_ops {

// The size in points of a picture with that resolution along width and height (0: not named). A
// page has at least an inch on each side.
[[nodiscard]] PaperSize picture_size(std::uint32_t width, std::uint32_t height, std::array<float, 2> dpi);

}  // namespace lumora::pdf_ops
