#pragma once

#include <string_view>

#include "ocr/rows/ink.h"

namespace lumora::ocr {

// "☐", "☑" or "☒" when a piece of ink is the square of a form, empty, ticked or crossed; else nothing.
[[nodiscard]] std::string_view read_tick_box(const GrayImage& ink, const Blob& piece);

}  // namespace lumora::ocr
