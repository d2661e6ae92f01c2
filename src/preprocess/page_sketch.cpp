#include "preprocess/page_sketch.h"

#include <algorithm>
#include <cmath>
#include <opencv2/imgproc.hpp>

#include "preprocess/letters.h"
#include "preprocess/local_ink.h"
#include "preprocess/opencv_view.h"

namespace lumora::preprocess {
namespace {

constexpr float sketch_side = 1754;  // A4 at 150 dpi
constexpr double faintest_ink = 24;  // grey levels below paper; anything fainter is grain

cv::Mat calmed(const GrayImage& gray) {
    cv::Mat calm;
    cv::GaussianBlur(mat_view(gray), calm, {3, 3}, 0);
    return calm;
}

}  // namespace

PageSketch sketch_page(const RgbImage& image) {
    PageSketch sketch;
    const auto side = static_cast<float>(page_side(image.width(), image.height()));
    sketch.shrink = std::max(1, static_cast<int>(std::lround(side / sketch_side)));
    const auto shrink = static_cast<std::uint32_t>(sketch.shrink);
    if (shrink == 1 || image.width() < shrink || image.height() < shrink) {
        sketch.shrink = 1;
        sketch.color = image.clone();
    } else {
        auto small = RgbImage::create_unset(image.width() / shrink, image.height() / shrink);
        if (!small) return {};
        sketch.color = std::move(*small);
        // Whole blocks only: the last few rows and columns of the page fall away.
        const cv::Rect whole(0, 0, static_cast<int>(sketch.color.width()) * sketch.shrink,
                             static_cast<int>(sketch.color.height()) * sketch.shrink);
        cv::Mat out = mat_view(sketch.color);
        cv::resize(mat_view(image)(whole), out, out.size(), 0, 0, cv::INTER_AREA);
    }
    sketch.gray = to_gray(sketch.color);
    return sketch;
}

const PagePrint& PageSketch::print() const {
    if (!known_print) known_print = std::make_shared<const PagePrint>(gray);
    return *known_print;
}

GrayImage find_ink(const GrayImage& gray, double contrast) {
    auto ink = GrayImage::create_unset(gray.width(), gray.height());
    if (!ink) return {};
    const int window = static_cast<int>(std::max({gray.width() / 50, gray.height() / 50, 25U})) | 1;
    cv::Mat out = mat_view(*ink);
    mark_local_ink(calmed(gray), window, contrast, out);
    return std::move(*ink);
}

double text_contrast(const GrayImage& gray) {
    if (gray.empty()) return faintest_ink;
    const cv::Mat calm = calmed(gray);
    cv::Mat scratch;
    return std::max(0.25 * contrast_of(calm, scratch), faintest_ink);
}

}  // namespace lumora::preprocess
