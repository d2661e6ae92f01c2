#pragma once

#include "layout/page/body_context.h"

namespace lumora::layout {

// Takes the head of an official document out of the lines, which must be sorted by their
// tops, and appends it as blocks: the two columns around the national motto, then the type
// of the document with its subject, when it stands centred below.
void take_official_head(LineList& lines, const BodyContext& body);

}  // namespace lumora::layout
