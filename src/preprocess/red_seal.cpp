#include "preprocess/red_seal.h"

#include <algorithm>
#include <opencv2/imgproc.hpp>

#include "base/gray.h"
#include "base/numbers.h"
#include "preprocess/opencv_view.h"
#include "preprocess/page_sketch.h"
#include "preprocess/rules/colored_ink.h"

namespace lumora::preprocess {
namespace {

constexpr int shrink = 2;  // of the sketch for the search

cv::Mat find_red_ink(const cv::Mat& picture) {
    return mark_pixels(picture, [](const cv::Vec3b& p) { return is_red_ink(p[0], p[1], p[2]); });
}

// Whether most of the outline is an arc, as with whole seals and half ones. Boxed and square stamps
// hold text to be read, such as the number of an incoming letter.
bool is_round(const std::vector<cv::Point>& hull) {
    const cv::Size2f around = cv::minAreaRect(hull).size;
    if (cv::contourArea(hull) > 0.9 * around.area()) return false;
    cv::Point2f center;
    float radius = 0;
    cv::minEnclosingCircle(hull, center, radius);
    double arc = 0;
    for (std::size_t i = 0; i < hull.size(); ++i) {
        const cv::Point2f from = hull[i], to = hull[(i + 1) % hull.size()];
        if (cv::norm((from + to) / 2 - center) > 0.82 * radius) arc += cv::norm(to - from);
    }
    return arc > 0.5 * cv::arcLength(hull, true);
}

// Stamps are put on paper; what looks like one in a photograph belongs to the picture.
bool lies_on_paper(const cv::Mat& area) {
    const auto is_paper = [](const cv::Vec3b& p) {
        const auto [low, high] = std::minmax({p[0], p[1], p[2]});
        return low > 140 && high - low < 45;
    };
    return 10 * std::count_if(area.begin<cv::Vec3b>(), area.end<cv::Vec3b>(), is_paper) >
           3 * area.rows * area.cols;
}

bool is_seal(const cv::Rect& box, int red_pixels, const std::vector<cv::Point>& hull, cv::Size page) {
    const int longer = std::max(box.width, box.height), shorter = std::min(box.width, box.height);
    const int side = std::max(page.width, page.height);
    if (33 * longer < side || 3 * longer > side) return false;
    if (10 * red_pixels > 6 * box.area()) return false;  // an emblem or a bar
    // A seal over the edges of several sheets leaves a slice on each.
    const bool cut =
        box.x <= 1 || box.y <= 1 || box.br().x >= page.width - 1 || box.br().y >= page.height - 1;
    return cut ? 6 * shorter > longer : is_round(hull);
}

// How dark the ink of a stamp is. Print in dark red below it is no part of it.
float ink_level(const cv::Mat& light, const cv::Mat& ink) {
    const std::vector<uchar> levels = values_in<uchar>(light, ink);
    return std::max<float>(percentile(levels, 0.1), 0.85f * percentile(levels, 0.5));
}

// Words printed in dark red below each other are darker than stamps.
bool is_of_print(float level, double paper) {
    return level < 0.65 * paper;
}

RedSeal measure_seal(const cv::Mat& page, const cv::Mat& red, const std::vector<cv::Point>& hull,
                     const cv::Rect& box) {
    RedSeal seal;
    for (const cv::Point& p : hull)
        seal.outline.push_back(
            {static_cast<float>((p.x + box.x) * shrink), static_cast<float>((p.y + box.y) * shrink)});
    cv::Mat channels[3];
    cv::split(page(box), channels);
    const cv::Mat stamp = red(box), paper = ~stamp;
    for (std::size_t c = 0; c < 3; ++c)
        seal.paper[c] = std::max<float>(percentile(values_in<uchar>(channels[c], paper), 0.8), 1);
    seal.stamp = std::min(ink_level(channels[0], stamp), seal.paper[0] - 1);
    seal.black = 0.25f * seal.stamp;
    return seal;
}

// Whether most of the ink lies in strokes thicker than those of stamps. Emblems and bars are no strokes.
bool has_thick_strokes(const cv::Mat& ink, int page) {
    const int side = std::max(3, page / 140), inked = cv::countNonZero(ink);
    if (10 * inked > 6 * ink.rows * ink.cols) return false;
    return 2 * cv::countNonZero(opened(ink, side)) > inked;
}

// Whether ink lies at a corner of its frame, where a round stamp has none.
bool reaches_corners(const cv::Mat& ink) {
    const int x = ink.cols / 5, y = ink.rows / 5, deep = std::max(1, std::min(ink.rows, ink.cols) / 25);
    cv::Mat ends = ink.clone();
    ends(cv::Rect(x, 0, ink.cols - 2 * x, ink.rows)).setTo(0);
    ends(cv::Rect(0, y, ink.cols, ink.rows - 2 * y)).setTo(0);
    ends(cv::Rect(deep, deep, ink.cols - 2 * deep, ink.rows - 2 * deep)).setTo(0);
    return cv::countNonZero(ends) > 0;
}

bool belongs_to_title(const cv::Rect& own, const cv::Mat& red, const std::vector<MaskPart>& marks) {
    const int page = std::max(red.rows, red.cols);
    const cv::Mat ink = red(own);
    const bool thick = has_thick_strokes(ink, page);
    if (thick && reaches_corners(ink)) return true;
    if (14 * own.height > page && !thick) return false;  // seals can stand side by side too
    return std::ranges::any_of(marks, [&](const MaskPart& mark) {
        const cv::Rect& other = mark.box;
        const int low = std::min(own.height, other.height), high = std::max(own.height, other.height);
        const int shared = std::min(own.br().y, other.br().y) - std::max(own.y, other.y);
        const int gap = std::max(own.x, other.x) - std::min(own.br().x, other.br().x);
        const bool alike = thick ? 2 * low > high : 3 * low > 2 * high;  // capitals can bear two marks
        return other != own && alike && 4 * shared > 3 * low && gap >= -low / 5 && gap < high;
    });
}

}  // namespace

RedMarks find_red_marks(const cv::Mat& page) {
    RedMarks red{find_red_ink(page), {}};
    if (cv::countNonZero(red.ink) == 0) return red;
    cv::Mat joined;
    cv::morphologyEx(red.ink, joined, cv::MORPH_CLOSE, cv::getStructuringElement(cv::MORPH_ELLIPSE, {9, 9}));
    red.marks = find_parts(joined);
    const std::vector<MaskPart> all = red.marks.all;
    std::erase_if(red.marks.all,
                  [&](const MaskPart& mark) { return belongs_to_title(mark.box, red.ink, all); });
    return red;
}

bool is_whole_seal(const cv::Mat& page, const RedMarks& red, const MaskPart& mark) {
    constexpr int smallest = 15;  // part of the page's longer side; a few figures by hand are as round
    return smallest * std::min(mark.box.width, mark.box.height) > std::max(page.cols, page.rows) &&
           is_round(hull_of(red.marks.mask_of(mark))) && lies_on_paper(page(mark.box));
}

bool is_dark_print(const cv::Mat& area, double paper) {
    const cv::Mat ink = find_red_ink(area);
    cv::Mat light;
    cv::extractChannel(area, light, 0);
    return cv::countNonZero(ink) > 0 && is_of_print(ink_level(light, ink), paper);
}

std::vector<RedSeal> find_red_seals(const PageSketch& sketch) {
    if (sketch.width() < shrink || sketch.height() < shrink || is_gray(sketch.color)) return {};
    cv::Mat page;
    cv::resize(mat_view(sketch.color), page, {sketch.width() / shrink, sketch.height() / shrink}, 0, 0,
               cv::INTER_AREA);
    const RedMarks red = find_red_marks(page);
    std::vector<RedSeal> seals;
    for (const MaskPart& mark : red.marks.all) {
        const std::vector<cv::Point> hull = hull_of(red.marks.mask_of(mark));
        if (!is_seal(mark.box, cv::countNonZero(red.ink(mark.box)), hull, page.size()) ||
            !lies_on_paper(page(mark.box)))
            continue;
        const RedSeal seal = measure_seal(page, red.ink, hull, mark.box);
        if (!is_of_print(seal.stamp, seal.paper[0])) seals.push_back(seal);
    }
    return seals;
}

}  // namespace lumora::preprocess
