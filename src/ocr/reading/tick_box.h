#pragma once

#include "ocr/rows/ink.h"

namespace lumora::ocr {

enum class TickBox { None, Empty, Ticked };

// Whether a piece of ink is the square of a form that awaits a tick or has one.
[[nodiscard]] TickBox find_tick_box(const GrayImage& ink, const Blob& piece);

}  // namespace lumora::ocr
