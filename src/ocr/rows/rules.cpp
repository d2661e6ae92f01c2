#include "ocr/rows/rules.h"

#include <algorithm>
#include <cstdint>

#include "preprocess/masks.h"
#include "preprocess/rules/ink_runs.h"

namespace lumora::ocr {
namespace {

using preprocess::closed, preprocess::opened, preprocess::widened;

constexpr double rule_length = 3.5;  // usual letters; a shorter stroke may belong to a heading

using MarkRuns = void(const GrayImage& ink, const PixelRect& place, int length, GrayImage& runs);

GrayImage find_runs(MarkRuns& mark, const GrayImage& ink, const std::vector<PixelRect>& places, int length) {
    GrayImage runs = GrayImage::create(ink.width(), ink.height(), 0).value();
    for (const PixelRect& place : places) mark(ink, place, length, runs);
    return runs;
}

// A bad copy leaves short pieces in line with the long ones.
void add_rests(GrayImage& runs, const GrayImage& ink, int letter) {
    const int reach = 7 * letter;
    std::vector<PixelRect> in_line;
    for (const Blob& b : find_blobs(runs))
        in_line.push_back({b.left - reach, b.top - 1, b.width() + 2 * reach, b.height() + 2});
    mat_view(runs) |= mat_view(find_runs(preprocess::mark_level_runs, ink, in_line, 3 * letter / 2));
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
                     const std::vector<Blob>& level_rules, const std::vector<PixelRect>& places, int letter,
                     int thickest) {
    if (level_rules.size() < 2) return;
    const auto meets_rule = [&](const Blob& b, int y) {  // one of them may end a little earlier
        const std::uint8_t* row = level.row(y).data();
        const auto blank = std::count(row + b.left, row + b.right, 0);
        return 2 * blank < b.width();
    };
    const GrayImage strokes = find_runs(preprocess::mark_upright_runs, ink, places, 3 * letter / 2);
    for (const Blob& b : find_blobs(strokes)) {
        const int inset = std::min(2, b.height() / 4);
        if (b.width() > thickest || b.area * 10 < b.width() * b.height() * 9 ||
            !meets_rule(b, b.top + inset) || !meets_rule(b, b.bottom - 1 - inset))
            continue;
        const cv::Rect place(b.left, b.top, b.width(), b.height());
        mat_view(upright)(place) |= mat_view(strokes)(place);
    }
}

// A slanted rule has steps: wide, flat ink above and below its rows.
cv::Mat find_steps(const cv::Mat& ink, int letter) {
    constexpr int highest = 2;
    return opened(ink, {std::max(5, letter / 2 | 1), 1}) & ~opened(ink, {1, highest + 1});
}

}  // namespace

RulePlaces find_rule_places(const preprocess::PagePicture& picture, const Projection& back, int letter) {
    const Projection there = back.inverse();
    const auto place = [&](const Blob& rule) {
        const Blob b = there.apply(rule);
        return PixelRect{b.left - letter, b.top - letter, b.width() + 2 * letter, b.height() + 2 * letter};
    };
    RulePlaces places;
    const preprocess::DrawnRules& rules = picture.rules();
    for (const preprocess::RuleSegment& rule : rules.horizontal)
        places.level.push_back(place({rule.start, rule.pos, rule.end, rule.pos}));
    for (const preprocess::RuleSegment& rule : rules.vertical)
        places.upright.push_back(place({rule.pos, rule.start, rule.pos, rule.end}));
    return places;
}

Rules erase_rules(GrayImage& grey, GrayImage& ink, int letter, int paper, const RulePlaces& places) {
    const int length = static_cast<int>(rule_length * letter), thickest = std::max(7, letter / 2);
    GrayImage level = find_runs(preprocess::mark_level_runs, ink, places.level, length);
    GrayImage upright = find_runs(preprocess::mark_upright_runs, ink, places.upright, length);
    add_rests(level, ink, letter);
    // Bars and pictures are no rules.
    std::vector<Blob> level_rules = find_blobs(level);
    std::erase_if(level_rules,
                  [&](const Blob& b) { return b.area > thickest * b.width() || is_text(ink, b, letter); });
    add_short_sides(upright, ink, level, level_rules, places.upright, letter, thickest);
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
        cv::Mat whole = cv::Mat::zeros(frame.size(), CV_8U);
        if (spare_strokes) {
            const cv::Mat beside = ink_pixels(frame) & ~rules(frame);
            whole = own(frame) & closed(beside & ~find_steps(beside, letter), {1, crossing});
        }
        const cv::Mat drawn = own(frame) & ~whole, rim = widened(drawn, 3) & ~whole;
        ink_pixels(frame).setTo(0, drawn);
        if (from_grey) grey_pixels(frame).setTo(paper, rim);
    };
    for (const Blob& b : level_rules) erase(b, level_pixels, true, !is_underline(ink, b, letter));
    for (const Blob& b : upright_rules) erase(b, upright_pixels, false, true);
    return {std::move(level_rules), std::move(upright_rules)};
}

}  // namespace lumora::ocr
