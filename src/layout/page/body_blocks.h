#pragma once

#include "layout/page/body_context.h"

namespace lumora::layout {

// Turns the lines of one band of the page (between two tables) into blocks. Every line
// ends up in exactly one of them.
void build_body_blocks(LineList lines, const BodyContext& body);

}  // namespace lumora::layout
