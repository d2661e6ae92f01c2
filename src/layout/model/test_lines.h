#pragma once

#include <string>
#include <vector>

#include "store/records.h"
#include "store/word_flags.h"

// Lines and pages for tests.
namespace lumora::layout {

inline Line text_line(std::string text, const Box& box, std::vector<std::string> flags = {}) {
    Line line{.id = "p0-l0", .polygon = box_polygon(box), .text = text, .auto_text = text, .score = 0.95f};
    line.flags = std::move(flags);
    read_word_flags(line);
    return line;
}

// 50 pixels high, as on a page of A4 at 300 dpi.
inline Line text_line(std::string text, float x0, float y0, float x1, std::vector<std::string> flags = {}) {
    return text_line(std::move(text), Box{x0, y0, x1, y0 + 50}, std::move(flags));
}

inline Page page_of(std::vector<Line> lines) {
    Page page{.width = 2480, .height = 3508};
    page.lines = std::move(lines);
    return page;
}

}  // namespace lumora::layout
