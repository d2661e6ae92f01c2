#pragma once

#include <vector>

#include "layout/page/body_context.h"

namespace lumora::layout {

// Makes the letters of all answers bold when most are: a single letter doesn't tell its style well.
void even_out_option_letters(std::span<Line> lines);

// Whether the lines are those of a multiple-choice exam.
[[nodiscard]] bool is_exam(const LineList& lines);

// The rows of an exam: every question with its own, the answers of one visual line joined
// even on a tilted scan. What stands above the first question stays ordinary text.
[[nodiscard]] std::vector<Row> build_exam_rows(const LineList& lines, const BodyContext& body);

// Appends the row as a paragraph.
void add_exam_row(const Row& row, const BodyContext& body);

}  // namespace lumora::layout
