#include "preprocess/local_ink.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <opencv2/core.hpp>
#include <vector>

#include "base/wide_loops.h"

namespace lumora::preprocess {
namespace {

// Moves the sums of columns down by one row.
LUMORA_WIDE_LOOPS void move_down(const std::uint8_t* __restrict entering,
                                 const std::uint8_t* __restrict leaving, int width,
                                 std::int32_t* __restrict columns) {
    for (int x = 0; x < width; ++x) columns[x] += entering[x] - leaving[x];
}

// `sums` are those of all columns before one. A mean is rounded, hence the half; nothing is divided.
LUMORA_WIDE_LOOPS void compare(const std::uint8_t* __restrict row, const std::int32_t* __restrict sums,
                               int width, int window, int contrast, std::uint8_t* __restrict ink) {
    const std::int32_t area = window * window;
    for (int x = 0; x < width; ++x)
        ink[x] = 2 * (sums[x + window] - sums[x]) + area >= 2 * area * (row[x] + contrast) ? 255 : 0;
}

}  // namespace

void mark_local_ink(const cv::Mat& picture, int window, double contrast, cv::Mat& ink) {
    const int width = picture.cols, height = picture.rows;
    const int reach = window / 2, levels = static_cast<int>(std::floor(contrast));
    // The picture goes on as it ends.
    const auto row = [&](int y) { return picture.ptr<std::uint8_t>(std::clamp(y, 0, height - 1)); };
    std::vector<std::int32_t> columns(width), sums(width + window);
    for (int y = -reach; y <= reach; ++y)
        for (int x = 0; x < width; ++x) columns[x] += row(y)[x];
    for (int y = 0; y < height; ++y) {
        if (y > 0) move_down(row(y + reach), row(y - reach - 1), width, columns.data());
        std::int32_t sum = 0;
        auto next = sums.begin() + 1;
        for (int i = 0; i < reach; ++i) *next++ = sum += columns.front();
        for (const std::int32_t column : columns) *next++ = sum += column;
        for (int i = 0; i < reach; ++i) *next++ = sum += columns.back();
        compare(row(y), sums.data(), width, window, levels, ink.ptr<std::uint8_t>(y));
    }
}

}  // namespace lumora::preprocess
