#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "store/records.h"

namespace lumora::docx {

// How wide Times New Roman sets a text: in ems, which are points at a size of one point.
// Marks on letters count nothing.
[[nodiscard]] float text_width_in_ems(std::string_view text);

// The size of the print on a page, from how wide its words stand. The document is set in Times
// New Roman, so a text in another type gets the size at which it fills the same room: lines
// break where they broke. The height of lines tells far less, since it hangs on which letters
// and marks a line happens to have.
class PrintSizes {
  public:
    // `paper_width` in twips.
    PrintSizes(const Page& page, std::uint32_t paper_width);

    // Points, over the lines with their centre in the box. None without enough words.
    [[nodiscard]] std::optional<float> size_in(const Box& box) const;

    // How far the lines of a paragraph stand from each other, in points. None for less than
    // three lines.
    [[nodiscard]] std::optional<float> line_distance_in(const Box& box) const;

    // From the centre of the last line in one box to that of the first in another, in points.
    [[nodiscard]] std::optional<float> step_between(const Box& above, const Box& below) const;

  private:
    struct MeasuredLine {
        Point center;
        float ems = 0;   // of the words that could be measured
        float size = 0;  // points
    };
    [[nodiscard]] std::vector<MeasuredLine> lines_in(const Box& box) const;

    float points_a_pixel_ = 0;
    std::vector<MeasuredLine> lines_;
};

}  // namespace lumora::docx
