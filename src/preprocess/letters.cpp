#include "preprocess/letters.h"

#include <algorithm>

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

}  // namespace lumora::preprocess
