#pragma once

#include "layout/page/body_context.h"

namespace lumora::layout {

// Takes the head of an official document out of the lines, which must be sorted by their
// tops, and appends it as a block: the two columns around the national motto.
void take_official_head(LineList& lines, const BodyContext& body);

}  // namespace lumora::layout
