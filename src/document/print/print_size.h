#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "base/geometry.h"
#include "store/records.h"

namespace lumora::document {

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

    // How far the lines of a paragraph stand from each other, in points. None for a
    // single line.
    [[nodiscard]] std::optional<float> line_distance_in(const Box& box) const;

    // How far down the lines with their centre in the box stand, in points.
    [[nodiscard]] std::vector<float> line_centers_in(const Box& box) const;

    [[nodiscard]] float points(float pixels) const { return pixels * points_a_pixel_; }

    // The lines with their centre in the box as Times New Roman sets them, top down.
    struct SetLine {
        float width = 0, first_word = 0;  // ems
        std::size_t characters = 0;
    };
    [[nodiscard]] std::vector<SetLine> lines_of(const Box& box) const;

  private:
    struct MeasuredLine {
        Box box;
        Point center;
        float size = 0;  // points; 0: too few words
        bool sure = false;
        SetLine set;
    };
    [[nodiscard]] std::vector<MeasuredLine> lines_in(const Box& box) const;

    float points_a_pixel_ = 0;
    std::vector<MeasuredLine> lines_;
};

}  // namespace lumora::document
