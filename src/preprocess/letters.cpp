#include "preprocess/letters.h"

#include <algorithm>

#include "preprocess/blobs.h"
#include "preprocess/page_sketch.h"

namespace lumora::preprocess {

PagePrint::PagePrint(const GrayImage& sketch)
    : ink(find_ink(sketch, text_contrast(sketch))), letters(find_letters(ink)) {}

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
