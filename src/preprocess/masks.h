#pragma once

#include <algorithm>
#include <opencv2/core.hpp>
#include <vector>

#include "preprocess/blobs.h"

// What is done with masks again and again: pictures of one byte a pixel, in which something is marked.
namespace lumora::preprocess {

// Marked pixels that hang together.
struct MaskPart {
    cv::Rect box;
    int area = 0;  // pixels
    int label = 0;
};

struct MaskParts {
    std::vector<MaskPart> all;
    cv::Mat labels;  // of each pixel: that of its part, 0 for none

    // As large as the part's box.
    [[nodiscard]] cv::Mat mask_of(const MaskPart& part) const { return labels(part.box) == part.label; }
};

// Only where they are.
[[nodiscard]] std::vector<Blob> find_blobs(const cv::Mat& mask);

// `neighbours`: 8 when pixels that touch at a corner hang together, else 4.
[[nodiscard]] MaskParts find_parts(const cv::Mat& mask, int neighbours = 8);

// The pixels of a colour picture for which `is` holds.
template <typename Is>
[[nodiscard]] cv::Mat mark_pixels(const cv::Mat& rgb, Is is) {
    cv::Mat mask(rgb.size(), CV_8U);
    std::transform(rgb.begin<cv::Vec3b>(), rgb.end<cv::Vec3b>(), mask.begin<uchar>(),
                   [&](const cv::Vec3b& p) { return is(p) ? 255 : 0; });
    return mask;
}

// The pixels of a picture where the mask is set.
template <typename Pixel>
[[nodiscard]] std::vector<Pixel> values_in(const cv::Mat& picture, const cv::Mat& mask) {
    std::vector<Pixel> values;
    for (int y = 0; y < mask.rows; ++y)
        for (int x = 0; x < mask.cols; ++x)
            if (mask.at<uchar>(y, x)) values.push_back(picture.at<Pixel>(y, x));
    return values;
}

// How far each pixel of a colour picture is from grey.
[[nodiscard]] cv::Mat color_strength(const cv::Mat& rgb);

// Without what is narrower or lower than `least`.
[[nodiscard]] cv::Mat opened(const cv::Mat& mask, cv::Size least);
[[nodiscard]] inline cv::Mat opened(const cv::Mat& mask, int least) {
    return opened(mask, {least, least});
}

// With gaps that are narrower or lower than `gap` filled.
[[nodiscard]] cv::Mat closed(const cv::Mat& mask, cv::Size gap);
[[nodiscard]] inline cv::Mat closed(const cv::Mat& mask, int gap) {
    return closed(mask, {gap, gap});
}

// With the holes in it filled.
[[nodiscard]] cv::Mat filled(const cv::Mat& mask);

// The outline around all that is marked, without dents.
[[nodiscard]] std::vector<cv::Point> hull_of(const cv::Mat& mask);

// With all that lies within a square of `side` pixels around something marked.
[[nodiscard]] cv::Mat widened(const cv::Mat& mask, int side);

// With a margin on all sides, cut to a picture.
[[nodiscard]] cv::Rect with_margin(const cv::Rect& box, int margin, const cv::Mat& picture);

[[nodiscard]] inline cv::Rect box_of(const Blob& blob) {
    return {blob.left, blob.top, blob.width(), blob.height()};
}

[[nodiscard]] inline cv::Rect box_of(const PixelRect& rect) {
    return {rect.x, rect.y, rect.width, rect.height};
}

}  // namespace lumora::preprocess
