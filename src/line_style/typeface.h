#pragma once

#include <span>

#include "base/image.h"
#include "base/task.h"
#include "store/records.h"

namespace lumora::line_style {

// Marks all lines of a page as `sans` when its type surely has no serifs. A doubtful page stays as it
// is, and so does one typed on a machine, whose letters are all of one width.
void tag_sans_lines(const GrayImage& image, std::span<Line> lines, const Task& task = {});

}  // namespace lumora::line_style
