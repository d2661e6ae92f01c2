#pragma once

#include <vector>

#include "layout/paragraphs/paragraph_flow.h"

namespace lumora::layout {

// Marks the lines that don't go on with the one above though they begin with small letters: program text, the
// entries of an index; in a column also short lines with capitals. Full lines end at `right` or beyond.
void mark_own_rows(std::vector<PlacedLine>& lines, float right, bool in_column);

// The same for an excerpt, also names below each other and the lines of an address. It is as wide as its
// longest line, so a full line says little; but text that is wrapped begins most of its lines with small
// letters, and leaves no room for the next word.
void mark_own_rows_of_excerpt(std::vector<PlacedLine>& lines);

}  // namespace lumora::layout
