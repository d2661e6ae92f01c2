#include "ocr/rows/touching_lines.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "base/numbers.h"
#include "ocr/rows/blob_index.h"

namespace lumora::ocr {
namespace {

// Brackets and rules around two lines are thinner.
bool may_stand_in_two_lines(const Blob& b, int letter) {
    return b.height() >= 2 * letter && 2 * b.height() < 9 * letter && 5 * b.width() > 3 * letter;
}

// Between the foot of the line that a piece begins in and the head of the one that it ends in, as the letters
// beside it show them. Large print has large letters beside it.
std::optional<Extent> find_blank_between(const Blob& piece, const BlobIndex& pieces, int letter) {
    const int middle = (piece.top + piece.bottom) / 2, reach = 3 * letter;
    std::vector<int> feet, heads;
    bool large = false;
    pieces.for_each_near(
        piece.left - reach, piece.top, piece.right + reach, piece.bottom, [&](const Blob& b) {
            if (b.right < piece.left - reach || b.left > piece.right + reach) return;
            const bool same = b.left == piece.left && b.top == piece.top;
            large = large || (!same && 5 * std::abs(b.height() - piece.height()) < piece.height() &&
                              5 * std::abs(b.bottom - piece.bottom) < piece.height());
            if (4 * b.height() < 3 * letter || b.height() > 2 * letter) return;
            if (2 * std::abs(b.top - piece.top) < letter && b.bottom < middle + letter / 2)
                feet.push_back(b.bottom);
            if (2 * std::abs(b.bottom - piece.bottom) < letter && b.top > middle - letter / 2)
                heads.push_back(b.top);
        });
    if (large || feet.empty() || heads.empty()) return {};
    const Extent blank{percentile(std::move(feet), 0.3), percentile(std::move(heads), 0.7)};
    return blank.top < blank.bottom ? std::optional(blank) : std::nullopt;
}

// Cuts a piece where it is thinnest, if that is no wider than half a letter.
bool cut(GrayImage& ink, const Blob& piece, const Extent& blank, int letter) {
    const std::vector<cv::Point> pixels = take_off(ink, piece);
    std::vector<int> widths(piece.height());
    for (const cv::Point& p : pixels) ++widths[p.y - piece.top];
    const auto start = widths.begin() - piece.top;
    const auto thinnest = std::min_element(start + blank.top, start + blank.bottom);
    const bool is_thin = 2 * *thinnest <= letter;
    for (const cv::Point& p : pixels)
        if (!is_thin || p.y != thinnest - start) ink.row(p.y)[p.x] = 255;
    return is_thin;
}

}  // namespace

bool part_touching_lines(Page& page) {
    std::optional<BlobIndex> pieces;
    bool any = false;
    for (const Blob& b : page.blobs) {
        if (!may_stand_in_two_lines(b, page.letter)) continue;
        if (!pieces) pieces.emplace(page.blobs);
        if (const auto blank = find_blank_between(b, *pieces, page.letter))
            any = cut(page.ink, b, *blank, page.letter) || any;
    }
    return any;
}

}  // namespace lumora::ocr
