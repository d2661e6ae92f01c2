#pragma once

#include <vector>

#include "layout/paragraphs/paragraph_flow.h"

namespace lumora::layout {

// Marks the lines of an excerpt that don't go on with the one above: names below each other, the lines of an
// address, program text. An excerpt is as wide as its longest line, so a full line says little; but text that
// is wrapped begins most of its lines with small letters, and leaves no room for the next word.
void mark_own_rows(std::vector<PlacedLine>& lines);

}  // namespace lumora::layout
