#include "preprocess/digit_boxes.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <opencv2/imgproc.hpp>
#include <span>

#include "preprocess/masks.h"

namespace lumora::preprocess {
namespace {

constexpr int rim = 2;  // pixels inside a box where a blurred rule may end

// Whether a piece of paper is the inside of a box: it reaches into all corners, unlike that of a "0".
bool is_inside_of_box(const cv::Mat& ink, const cv::Rect& box) {
    constexpr int least_side = 12;
    if (std::min(box.width, box.height) < least_side || 2 * box.width < box.height ||
        2 * box.width > 3 * box.height)
        return false;
    const cv::Point first = box.tl() + cv::Point(rim, rim), last = box.br() - cv::Point(rim + 1, rim + 1);
    return std::ranges::all_of(
        std::array{first, last, cv::Point(first.x, last.y), cv::Point(last.x, first.y)},
        [&](cv::Point corner) { return !ink.at<uchar>(corner); });
}

// How much a box speaks for a number: one for a digit, nothing for an empty one. Ticks and crosses are as
// wide as high.
int weigh(const cv::Mat& ink, const cv::Rect& box) {
    const cv::Rect inner(box.x + rim, box.y + rim, box.width - 2 * rim, box.height - 2 * rim);
    const cv::Rect mark = cv::boundingRect(ink(inner));
    if (10 * mark.height <= 3 * box.height) return 0;
    return 10 * mark.width < 9 * mark.height ? 1 : -2;
}

// How thick the rule is that begins at a point beside a box.
int measure_rule(const cv::Mat& ink, cv::Point at, cv::Point step) {
    int thick = 0;
    for (; at.inside({{}, ink.size()}) && ink.at<uchar>(at); at += step) ++thick;
    return thick;
}

bool is_close(const cv::Rect& box, const cv::Rect& next) {
    return 5 * (next.x - box.br().x) < 4 * box.width;
}

// Whether a box goes on with a number, perhaps with its next group.
bool goes_on(const cv::Rect& box, const cv::Rect& next) {
    const int gap = next.x - box.br().x;
    return gap > 0 && 2 * gap < 5 * box.width && 6 * std::abs(next.width - box.width) <= box.width &&
           8 * std::abs(next.y - box.y) <= box.height && 8 * std::abs(next.height - box.height) <= box.height;
}

// In a table the upright rules run on above or below.
bool is_of_table(const cv::Mat& ink, const std::vector<cv::Rect>& boxes, int rule) {
    int sides = 0;
    for (const cv::Rect& box : boxes)
        for (const int y : {box.y - rule - 2 * rim, box.br().y + rule + 2 * rim}) {
            const cv::Rect beyond = cv::Rect(box.x - rule, y, rule, 1) & cv::Rect({}, ink.size());
            sides += !beyond.empty() && cv::countNonZero(ink(beyond)) > 0;
        }
    return sides > 1 && 3 * sides > static_cast<int>(boxes.size());
}

PixelRect to_rect(const cv::Rect& r) {
    return {r.x, r.y, r.width, r.height};
}

}  // namespace

std::vector<DigitBoxes> lift_digit_boxes(InkMaskImage& mask) {
    constexpr int least_weight = 3;
    const cv::Mat ink(mask.height, mask.width, CV_8U, mask.ink.data());
    std::vector<cv::Rect> insides;
    const cv::Mat wide = widened(ink, 3);  // worn rules have small gaps, and all have blurred edges
    for (const Blob& paper : find_blobs(wide == 0))
        if (is_inside_of_box(wide, box_of(paper))) insides.push_back(box_of(paper));
    std::vector<DigitBoxes> found;
    const auto add = [&](const std::vector<cv::Rect>& boxes) {
        int weight = 0;
        std::ptrdiff_t groups = 1;
        for (const cv::Rect& box : boxes) weight += weigh(ink, box);
        for (std::size_t i = 1; i < boxes.size(); ++i) groups += !is_close(boxes[i - 1], boxes[i]);
        if (weight < least_weight || 2 * groups > std::ssize(boxes)) return;
        const cv::Rect &first = boxes.front(), &last = boxes.back();
        const int rule = std::max(measure_rule(wide, {first.x - 1, first.y + first.height / 2}, {-1, 0}),
                                  measure_rule(wide, {last.x + last.width / 2, last.y - 1}, {0, -1}));
        if (4 * rule > first.height || is_of_table(ink, boxes, rule)) return;
        for (std::size_t i = 0; i < boxes.size(); ++i) {
            const cv::Rect &box = boxes[i], frame = with_margin(box, rule + rim, ink);
            if (i == 0 || !is_close(boxes[i - 1], box)) found.emplace_back().frame = to_rect(frame);
            DigitBoxes& group = found.back();
            group.frame = to_rect(box_of(group.frame) | frame);
            group.insides.push_back(to_rect(box));
        }
    };
    std::ranges::sort(insides, {}, &cv::Rect::x);
    while (!insides.empty()) {
        std::vector<cv::Rect> boxes{insides.front()}, others;
        for (const cv::Rect& box : std::span(insides).subspan(1))
            (goes_on(boxes.back(), box) ? boxes : others).push_back(box);
        add(boxes);
        insides = std::move(others);
    }
    erase_frames(found, 0, mask.ink.data(), mask.width);
    erase_frames(found, 255, mask.grey.data(), mask.width);
    return found;
}

void erase_frames(const std::vector<DigitBoxes>& rows, std::uint8_t paper, std::uint8_t* pixels, int width) {
    for (const DigitBoxes& row : rows)
        for (int y = row.frame.y; y < row.frame.y + row.frame.height; ++y) {
            std::uint8_t* const line = pixels + std::ptrdiff_t{y} * width;
            int x = row.frame.x;
            for (const PixelRect& box : row.insides) {
                if (y < box.y || y >= box.y + box.height) continue;
                std::fill(line + x, line + box.x, paper);
                x = box.x + box.width;
            }
            std::fill(line + x, line + row.frame.x + row.frame.width, paper);
        }
}

}  // namespace lumora::preprocess
