#pragma once

#include <opencv2/core.hpp>

#include "base/geometry.h"
#include "base/image.h"
#include "base/result.h"
#include "preprocess/blobs.h"

namespace lumora::ocr {

// By how many degrees text runs down to the right. Zero when nothing tells.
[[nodiscard]] float find_slant(const GrayImage& ink);

// Leads from one picture to another: rows of x, y and 1, the last one divides.
struct Projection {
    cv::Matx33d m = cv::Matx33d::eye();
    [[nodiscard]] Point apply(double x, double y) const {
        const cv::Vec3d place = m * cv::Vec3d(x, y, 1);
        return {static_cast<float>(place[0] / place[2]), static_cast<float>(place[1] / place[2])};
    }
    // The frame that a piece has there.
    [[nodiscard]] preprocess::Blob apply(const preprocess::Blob& piece) const;
    [[nodiscard]] Projection inverse() const { return {m.inv()}; }
    // Leads through `first`, then through this one.
    [[nodiscard]] Projection operator*(const Projection& first) const { return {m * first.m}; }
};

// From a picture that was turned clockwise by 90, 180 or 270 degrees to the one before, which had this size.
[[nodiscard]] Projection turned_back(int degrees, double width, double height);

struct StraightPage {
    GrayImage grey;
    Projection back;  // from its pixels to those of the picture it was made of
};

// Makes all text run level, and enlarges `zoom` times.
[[nodiscard]] Result<StraightPage> straighten(const GrayImage& grey, float slant, int zoom, int paper);

}  // namespace lumora::ocr
