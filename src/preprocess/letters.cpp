#include "preprocess/letters.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "preprocess/blobs.h"
#include "preprocess/page_angle.h"
#include "preprocess/page_sketch.h"

namespace lumora::preprocess {

PagePrint::PagePrint(const GrayImage& sketch)
    : contrast(text_contrast(sketch)), ink(find_ink(sketch, contrast)), letters(find_letters(ink)) {}

float PagePrint::skew() const {
    if (!skew_) skew_ = estimate_skew_angle(letters);
    return *skew_;
}

std::vector<PixelRect> find_letters(const GrayImage& ink) {
    std::vector<PixelRect> letters;
    for (const Blob& blob : find_blobs(ink)) {
        const int width = blob.width(), height = blob.height();
        const int longer = std::max(width, height), shorter = std::min(width, height);
        if (longer >= 8 && longer <= 48 && 3 * shorter >= longer)
            letters.push_back({blob.left, blob.top, width, height});
    }
    return letters;
}

std::vector<PixelRect> letters_in_rows(std::span<const PixelRect> letters) {
    constexpr int neighbours = 4, reach = 8;
    std::vector<PixelRect> found[2];
    for (const bool upright : {false, true}) {
        const auto seen = [&](const PixelRect& b) {
            return upright ? PixelRect{b.y, b.x, b.height, b.width} : b;
        };
        std::ranges::copy_if(letters, std::back_inserter(found[upright]), [&](const PixelRect& letter) {
            const PixelRect a = seen(letter);
            return std::ranges::count_if(letters, [&](const PixelRect& other) {
                       const PixelRect b = seen(other);
                       return std::abs(b.y + b.height - a.y - a.height) <= 3 &&
                              std::abs(b.x - a.x) < reach * a.height && 2 * b.height > a.height &&
                              b.height < 2 * a.height;
                   }) > neighbours;  // and itself
        });
    }
    return std::move(found[found[1].size() > found[0].size()]);
}

}  // namespace lumora::preprocess
