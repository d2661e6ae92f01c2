#pragma once

#include <array>

#include "base/geometry.h"
#include "base/image.h"
#include "base/result.h"
#include "preprocess/blobs.h"
#include "preprocess/page_angle.h"

namespace lumora::ocr {

// Zero when nothing tells.
[[nodiscard]] preprocess::Slant find_slant(const GrayImage& ink);

// Leads from one picture to another: rows of x, y and 1, the last one divides.
struct Projection {
    std::array<double, 9> m{1, 0, 0, 0, 1, 0, 0, 0, 1};
    [[nodiscard]] Point apply(double x, double y) const {
        const double depth = m[6] * x + m[7] * y + m[8];
        return {static_cast<float>((m[0] * x + m[1] * y + m[2]) / depth),
                static_cast<float>((m[3] * x + m[4] * y + m[5]) / depth)};
    }
    // The frame that a piece has there.
    [[nodiscard]] preprocess::Blob apply(const preprocess::Blob& piece) const;
    [[nodiscard]] Projection inverse() const;
    // Leads through `first`, then through this one.
    [[nodiscard]] Projection operator*(const Projection& first) const {
        Projection both;
        for (std::size_t i = 0; i < 9; ++i) {
            const std::size_t row = i / 3 * 3, column = i % 3;
            both.m[i] = m[row] * first.m[column] + m[row + 1] * first.m[column + 3] +
                        m[row + 2] * first.m[column + 6];
        }
        return both;
    }
};

// From a picture that was turned clockwise by 90, 180 or 270 degrees to the one before, which had this size.
[[nodiscard]] Projection turned_back(int degrees, double width, double height);

struct StraightPage {
    GrayImage grey;
    Projection back;  // from its pixels to those of the picture it was made of
};

// Makes all text run level, and enlarges `zoom` times.
[[nodiscard]] Result<StraightPage> straighten(const GrayImage& grey, const preprocess::Slant& slant, int zoom,
                                              int paper);

}  // namespace lumora::ocr
