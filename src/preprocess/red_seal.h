#pragma once

#include <array>
#include <vector>

#include "base/geometry.h"
#include "base/image.h"
#include "preprocess/masks.h"

namespace lumora::preprocess {

struct PageSketch;

// The red ink of a page, and what of it may be stamps: no large red titles.
struct RedMarks {
    cv::Mat ink;
    MaskParts marks;  // with their gaps closed
};
[[nodiscard]] RedMarks find_red_marks(const cv::Mat& page);

// Whether one of these marks is a whole seal on paper, neither a note nor part of a picture.
[[nodiscard]] bool is_whole_seal(const cv::Mat& page, const RedMarks& red, const MaskPart& mark);

// Whether the red ink here is that of words, on paper of this level, and not of a stamp.
[[nodiscard]] bool is_dark_print(const cv::Mat& area, double paper);

// A red stamp on a page: where it lies, in pixels of the sketch, and how to see through it.
struct RedSeal {
    std::vector<Point> outline;
    std::array<float, 3> paper{};  // colour of the paper around it
    float stamp = 0;               // red channel of the stamp's ink on bare paper
    float black = 0;               // red channel of text under it
};

// Round stamps, also those cut by the edge of the page. Red text, boxes and solid emblems are none.
[[nodiscard]] std::vector<RedSeal> find_red_seals(const PageSketch& sketch);

// Turns the stamp's ink into paper. Black text under it stays, and so does blue ink. `scale`:
// sides of the image over those of the sketch.
void lift_red_seal(RgbImage& image, const RedSeal& seal, int scale);

}  // namespace lumora::preprocess
