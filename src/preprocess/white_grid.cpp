#include "preprocess/white_grid.h"

#include <algorithm>
#include <opencv2/core.hpp>

#include "base/levels.h"
#include "base/resampling.h"
#include "preprocess/masks.h"
#include "preprocess/opencv_view.h"

namespace lumora::preprocess {
namespace {

// The usual level of each row: its tint, whatever is written there.
std::vector<int> levels_of_rows(const cv::Mat& area) {
    std::vector<int> levels;
    for (int y = 0; y < area.rows; ++y)
        levels.push_back(LevelCounts({area.ptr(y), area.ptr(y) + area.cols}).at(0.5));
    return levels;
}

// Where thin rows are lighter than those on both sides, and than `ground`.
std::vector<int> find_white_rules(const std::vector<int>& levels, int ground) {
    constexpr int contrast = 2, thickest = 8;
    std::vector<int> found;
    for (int y = thickest; y + thickest < std::ssize(levels); ++y) {
        if (levels[y] < std::max({levels[y - thickest], levels[y + thickest], ground}) + contrast) continue;
        if (found.empty() || y - found.back() > thickest)
            found.push_back(y);
        else if (levels[y] > levels[found.back()])
            found.back() = y;
    }
    return found;
}

}  // namespace

void find_white_grids(const GrayImage& page, DrawnRules& rules) {
    constexpr int shrink = 4, tint = 6, cell = 5, row = 12, middle = 128, white = 12;
    constexpr std::size_t fewest_rows = 3, fewest_columns = 9;  // the texts in fewer ones tell them
    const cv::Mat grey = mat_view(page);
    const GrayImage small = halved(halved(page));
    const int paper = LevelCounts(small.bytes()).at(0.8);
    const cv::Mat tinted = mat_view(small) < paper - tint;
    const MaskParts parts = find_parts(opened(closed(opened(tinted, cell), row), row + 1));
    for (const MaskPart& part : parts.all) {
        if (3 * part.box.width < tinted.cols || 10 * part.area < 9 * part.box.area()) continue;
        const cv::Rect box =
            cv::Rect(part.box.tl() * shrink, part.box.size() * shrink) & cv::Rect({}, grey.size());
        cv::Mat area = grey(box).clone(), turned;
        const std::vector<int> levels = levels_of_rows(area);
        std::vector<int> rows = find_white_rules(levels, paper - white);  // grain is none
        if (rows.size() < fewest_rows) continue;
        // The tints change from row to row: what is lighter than its own row tells the columns.
        for (int y = 0; y < area.rows; ++y) area.row(y).convertTo(area.row(y), CV_8U, 1, middle - levels[y]);
        cv::transpose(area, turned);
        // Between letters the median of a column lies higher in the grain than that of the rows.
        const LevelCounts all({area.data, area.total()});
        const int grain = all.at(0.75) - all.at(0.5);
        std::vector<int> columns = find_white_rules(levels_of_rows(turned), middle + 1 + 2 * grain);
        if (columns.size() < fewest_columns) continue;
        rows.insert(rows.begin(), 0), rows.push_back(area.rows - 1);
        columns.insert(columns.begin(), 0), columns.push_back(area.cols - 1);
        for (const int y : rows) rules.horizontal.push_back({box.y + y, box.x, box.br().x});
        for (const int x : columns) rules.vertical.push_back({box.x + x, box.y, box.br().y});
    }
}

}  // namespace lumora::preprocess
