#include "ocr/rules.h"

#include <algorithm>
#include <cstdint>
#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"

namespace lumora::ocr {
namespace {

using preprocess::mat_view;

constexpr double rule_length = 3.5;  // usual letters; a shorter stroke may belong to a heading

GrayImage blank_like(const GrayImage& picture) {
    return GrayImage::create(picture.width(), picture.height(), 0).value();
}

// Runs of ink of at least `length` pixels from left to right. A pixel of slack above and below
// keeps a slightly slanted rule in one run.
GrayImage find_level_runs(const GrayImage& ink, int length) {
    GrayImage runs = blank_like(ink);
    const int width = static_cast<int>(ink.width()), height = static_cast<int>(ink.height());
    std::vector<std::uint8_t> slack(width);
    for (int y = 0; y < height; ++y) {
        const std::uint8_t *above = ink.row(std::max(y - 1, 0)).data(), *own = ink.row(y).data(),
                           *below = ink.row(std::min(y + 1, height - 1)).data();
        for (int x = 0; x < width; ++x) slack[x] = above[x] | own[x] | below[x];
        const auto end = slack.end();
        for (auto start = std::find(slack.begin(), end, 255); start != end;) {
            const auto stop = std::find(start, end, 0);
            if (stop - start >= length)
                std::fill_n(runs.row(y).begin() + (start - slack.begin()), stop - start, 255);
            start = std::find(stop, end, 255);
        }
    }
    return runs;
}

// The same from top to bottom.
GrayImage find_upright_runs(const GrayImage& ink, int length) {
    GrayImage runs = blank_like(ink);
    const int width = static_cast<int>(ink.width()), height = static_cast<int>(ink.height());
    std::vector<std::uint16_t> counts(width);  // of inked pixels that end at this row
    std::vector<std::uint8_t> slack(width);
    const auto limit = static_cast<std::uint16_t>(length);
    const auto close = [&](int y, int x) {
        for (int up = 1; up <= counts[x]; ++up) runs.row(y - up)[x] = 255;
    };
    for (int y = 0; y < height; ++y) {
        const std::uint8_t* row = ink.row(y).data();
        slack[0] = row[0] | row[std::min(1, width - 1)];
        slack[width - 1] = row[width - 1] | row[std::max(width - 2, 0)];
        for (int x = 1; x + 1 < width; ++x) slack[x] = row[x - 1] | row[x] | row[x + 1];
        std::uint16_t ended = 0;
        for (int x = 0; x < width; ++x) ended |= static_cast<std::uint16_t>(!slack[x] & (counts[x] >= limit));
        if (ended)
            for (int x = 0; x < width; ++x)
                if (!slack[x] && counts[x] >= limit) close(y, x);
        for (int x = 0; x < width; ++x) counts[x] = static_cast<std::uint16_t>(slack[x] ? counts[x] + 1 : 0);
    }
    for (int x = 0; x < width; ++x)
        if (counts[x] >= limit) close(height, x);
    return runs;
}

// The feet and heads of bold letters can touch each other for the length of a rule. Then ink
// goes on above or below.
bool is_text(const GrayImage& ink, const Blob& run, int letter) {
    if (run.width() > 8 * letter) return false;
    const int reach = std::max(2, letter / 10), height = static_cast<int>(ink.height());
    int attached = 0;
    for (int x = run.left; x < run.right; ++x) {
        const int above = run.top - reach, below = run.bottom - 1 + reach;
        attached += (above >= 0 && ink.row(above)[x]) || (below < height && ink.row(below)[x]);
    }
    return attached * 4 > run.width();
}

// Whether the rule runs close below text. Erased, it would take the ends of commas, of dots below
// letters and of the tail of a Q with it.
bool is_underline(const GrayImage& ink, const Blob& rule, int letter) {
    const int reach = std::max(3, letter * 4 / 10);
    int covered = 0;
    for (int x = rule.left; x < rule.right; ++x)
        for (int y = std::max(0, rule.top - reach); y < rule.top - 1; ++y)
            if (ink.row(y)[x]) {
                ++covered;
                break;
            }
    return covered * 10 > rule.width() * 4;
}

// Adds the sides of cells one text line high, which are shorter than other rules: strokes that
// stand between two level rules and touch both.
void add_short_sides(GrayImage& upright, const GrayImage& ink, const GrayImage& level,
                     const std::vector<Blob>& level_rules, int letter, int thickest) {
    if (level_rules.size() < 2) return;
    const auto meets_rule = [&](const Blob& b, int y) {
        const std::uint8_t* row = level.row(y).data();
        return std::all_of(row + b.left, row + b.right, [](std::uint8_t pixel) { return pixel != 0; });
    };
    const GrayImage strokes = find_upright_runs(ink, 3 * letter / 2);
    for (const Blob& b : find_blobs(strokes)) {
        const int inset = std::min(2, b.height() / 4);
        if (b.width() > thickest || b.area * 10 < b.width() * b.height() * 9 ||
            !meets_rule(b, b.top + inset) || !meets_rule(b, b.bottom - 1 - inset))
            continue;
        for (int y = b.top; y < b.bottom; ++y)
            for (int x = b.left; x < b.right; ++x) upright.row(y)[x] |= strokes.row(y)[x];
    }
}

// A slanted rule has steps: wide, flat ink above and below its rows.
cv::Mat find_steps(const cv::Mat& ink, int letter) {
    constexpr int highest = 2;
    cv::Mat wide, high;
    cv::morphologyEx(ink, wide, cv::MORPH_OPEN, cv::Mat::ones(1, std::max(5, letter / 2 | 1), CV_8U));
    cv::morphologyEx(ink, high, cv::MORPH_OPEN, cv::Mat::ones(highest + 1, 1, CV_8U));
    return wide & ~high;
}

}  // namespace

Rules erase_rules(GrayImage& grey, GrayImage& ink, int letter, int paper) {
    const int length = static_cast<int>(rule_length * letter), thickest = std::max(7, letter / 2);
    GrayImage level = find_level_runs(ink, length), upright = find_upright_runs(ink, length);
    // Bars and pictures are no rules.
    std::vector<Blob> level_rules = find_blobs(level);
    std::erase_if(level_rules,
                  [&](const Blob& b) { return b.area > thickest * b.width() || is_text(ink, b, letter); });
    add_short_sides(upright, ink, level, level_rules, letter, thickest);
    std::vector<Blob> upright_rules = find_blobs(upright);
    std::erase_if(upright_rules, [&](const Blob& b) { return b.area > thickest * b.height(); });

    cv::Mat grey_pixels = mat_view(grey), ink_pixels = mat_view(ink), level_pixels = mat_view(level),
            upright_pixels = mat_view(upright);
    const cv::Rect page({}, ink_pixels.size());
    const int crossing = std::max(7, letter / 3);
    const cv::Mat rules = level_pixels | upright_pixels;
    const auto erase = [&](const Blob& b, const cv::Mat& own, bool spare_strokes, bool from_grey) {
        const cv::Rect frame =
            cv::Rect(b.left - 1, b.top - crossing, b.width() + 2, b.height() + 2 * crossing) & page;
        cv::Mat drawn = own(frame).clone(), rim, whole;
        if (spare_strokes) {
            const cv::Mat beside = ink_pixels(frame) & ~rules(frame);
            cv::morphologyEx(beside & ~find_steps(beside, letter), whole, cv::MORPH_CLOSE,
                             cv::Mat::ones(crossing, 1, CV_8U));
            drawn &= ~whole;
        }
        cv::dilate(drawn, rim, cv::Mat::ones(3, 3, CV_8U));
        if (spare_strokes) rim &= ~(whole & own(frame));
        ink_pixels(frame).setTo(0, drawn);
        if (from_grey) grey_pixels(frame).setTo(paper, rim);
    };
    for (const Blob& b : level_rules) erase(b, level_pixels, true, !is_underline(ink, b, letter));
    for (const Blob& b : upright_rules) erase(b, upright_pixels, false, true);
    return {std::move(level_rules), std::move(upright_rules)};
}

}  // namespace lumora::ocr
