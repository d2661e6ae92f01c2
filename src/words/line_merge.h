#pragma once

#include <vector>

#include "store/records.h"

namespace lumora {

// Joins neighbours that are pieces of one text row, a blank apart. Runs on whole pages before
// tables are looked for, so it never bridges a column gap, nor joins an amount or a date to
// anything. The joined line keeps the id and the place of its leftmost piece.
void merge_line_fragments(std::vector<Line>& lines);

// Makes one line of two pieces of a row, with the word records of both.
void append_line(Line& left, Line right);

}  // namespace lumora
