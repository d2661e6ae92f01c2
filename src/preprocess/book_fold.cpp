#include "preprocess/book_fold.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <opencv2/imgproc.hpp>
#include <vector>

#include "base/percentile_of.h"
#include "preprocess/opencv_view.h"

namespace lumora::preprocess {
namespace {

// A line from the top of the picture to its bottom.
struct Upright {
    double top = 0, bottom = 0;  // its places from left to right
    [[nodiscard]] double at(double share_down) const { return top + share_down * (bottom - top); }
};

// The line along which the paper is darkest between two lighter sides, nearly all the way down: there it
// bends into the fold. Print is left out.
std::optional<Upright> find_fold(const GrayImage& picture, int left, int right) {
    constexpr double steepest = 0.08;
    constexpr float least_depth = 0.035f;
    constexpr int search_side = 400, bands = 16, beside = 18, letter = 11, crease = 7;
    const cv::Mat page = mat_view(picture);
    const int shrink = std::max(1, cvRound(1.0 * std::max(page.cols, page.rows) / search_side));
    const cv::Size small(page.cols / shrink, page.rows / shrink);
    cv::Mat light;
    cv::resize(page({{}, small * shrink}), light, small, 0, 0, cv::INTER_AREA);  // whole blocks are fast
    cv::morphologyEx(light, light, cv::MORPH_CLOSE, cv::Mat::ones(letter, 1, CV_8U));
    cv::morphologyEx(light, light, cv::MORPH_CLOSE, cv::Mat::ones(1, crease, CV_8U));
    cv::resize(light, light, {light.cols, bands}, 0, 0, cv::INTER_AREA);
    cv::Mat1f depth(light.size(), 0);
    for (int band = 0; band < bands; ++band)
        for (int x = beside; x < light.cols - beside; ++x) {
            const auto* level = light.ptr(band);
            const int around = std::min(level[x - beside], level[x + beside]);
            depth(band, x) = 1 - static_cast<float>(level[x]) / static_cast<float>(std::max(around, 1));
        }
    cv::blur(depth, depth, {crease, 1});  // the middle of the fold is darkest
    const int first = std::max(beside, left / shrink);
    const int last = std::min(light.cols - beside, right / shrink);
    const int lean = static_cast<int>(steepest * small.height);
    float deepest = least_depth;
    std::optional<Upright> fold;
    for (int top = first; top < last; ++top)
        for (int bottom = std::max(first, top - lean); bottom < std::min(last, top + lean + 1); ++bottom) {
            std::array<float, bands> depths{};
            int deeper = 0;
            for (int band = 0; band < bands && deeper >= band - bands / 4; ++band) {
                depths[band] = depth(band, top + (bottom - top) * (2 * band + 1) / (2 * bands));
                deeper += depths[band] > deepest;
            }
            if (deeper < bands - bands / 4) continue;
            std::ranges::nth_element(depths, depths.begin() + bands / 4);
            deepest = depths[bands / 4];
            fold = {(top + 0.5) * shrink, (bottom + 0.5) * shrink};
        }
    return fold;
}

// The share of rows that have a letter for which `is` holds, by their height.
double share_of_rows(std::span<const PixelRect> letters, int height, auto is) {
    std::vector<char> all(height), some(height);
    for (const PixelRect& letter : letters) {
        std::fill_n(all.begin() + letter.y, letter.height, 1);
        if (is(letter)) std::fill_n(some.begin() + letter.y, letter.height, 1);
    }
    return 1.0 * std::ranges::count(some, 1) / std::max<std::ptrdiff_t>(1, std::ranges::count(all, 1));
}

}  // namespace

std::optional<PixelRect> find_page_beside_fold(const PageSketch& upright, std::span<const PixelRect> letters,
                                               const Polygon& edges) {
    constexpr double grain = 0.003;    // of the letters, beside the text
    constexpr double most_seen = 0.8;  // of the page that is cut, by the width of the one that was meant
    constexpr double least_cut = 0.1;  // of its rows
    // In heights of a letter: the margin on each side of the fold, and beside text that isn't cut.
    constexpr double inner_margin = 2, outer_margin = 5;
    const auto fold = find_fold(upright.gray, percentile_of(letters, grain, &PixelRect::x),
                                percentile_of(letters, 1 - grain, &PixelRect::x));
    if (!fold) return std::nullopt;
    const int width = upright.width(), height = upright.height();
    const double left = fold->at(0.5), right = width - left;
    if (std::min(left, right) > most_seen * std::max(left, right)) return std::nullopt;

    const bool cut_is_left = left < right;
    const Upright edge = cut_is_left ? Upright{edges[0].x, edges[3].x} : Upright{edges[1].x, edges[2].x};
    const double letter_height = percentile_of(letters, 0.5, &PixelRect::height);
    // How far a letter lies from a line, to the side of the page that was meant.
    const auto distance = [&](const PixelRect& letter, const Upright& line) {
        const double off = letter.x + letter.width / 2.0 - line.at((letter.y + letter.height / 2.0) / height);
        return (cut_is_left ? off : -off) / letter_height;
    };
    std::vector<PixelRect> cut_page;
    int first = width, last = 0;  // print of the page that was meant
    for (const PixelRect& letter : letters) {
        const double away = distance(letter, *fold);
        if (std::abs(away) < 1) continue;  // grain in the dark of the fold
        if (std::abs(away) < inner_margin) return std::nullopt;
        if (away < 0) {
            cut_page.push_back(letter);
        } else {
            first = std::min(first, letter.x);
            last = std::max(last, letter.x + letter.width);
        }
    }
    const auto is_at_edge = [&](const PixelRect& letter) { return distance(letter, edge) < outer_margin; };
    if (share_of_rows(cut_page, height, is_at_edge) < least_cut) return std::nullopt;
    // Without the dark of the fold, though all of the print where that leans.
    if (cut_is_left)
        first = std::min(first, cvRound(left + letter_height));
    else
        last = std::max(last, cvRound(left - letter_height));
    return cut_is_left ? PixelRect{first, 0, width - first, height} : PixelRect{0, 0, last, height};
}

}  // namespace lumora::preprocess
