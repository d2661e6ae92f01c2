/*
 * Turns a picture into the bytes of a PNG or a JPEG. The encoder for drawings is asked first; an
 * empty string from it sends the picture on to JPEG.
 */
#include "export/docx/format/encode_picture.h"

#include <algorithm>
#include <cmath>
#include <opencv2/imgproc.hpp>

#include "base/numbers.h"
#include "preprocess/opencv_view.h"
#include "store/image_file.h"

namespace lumora::docx {
namespace {

Result<RgbImage> scale_down(const RgbImage& picture, float factor) {
    const auto side = [&](std::uint32_t pixels) {
        // At least one pixel a side: 2 pixels at a factor of 0.2 would round to 0.
        return std::max(to_integer<std::uint32_t>(std::round(static_cast<float>(pixels) * factor)), 1u);
    };
    RgbImage smaller = TRY(RgbImage::create(side(picture.width()), side(picture.height())));
    cv::Mat target = preprocess::mat_view(smaller);
    cv::resize(preprocess::mat_view(picture), target, target.size(), 0, 0, cv::INTER_AREA);
    return smaller;
}

}  // namespace

Result<EncodedPicture> encode_picture(const RgbImage& picture, float dpi) {
    if (std::string drawing = TRY(encode_drawing(picture)); !drawing.empty())
        return EncodedPicture{std::move(drawing), "png"};
    constexpr float enough = 220;
    constexpr int quality = 85;
    // At 440 dpi the factor is 220 / 440 = 0.5, so 3000 pixels become 1500. Coarser pictures are
    // not enlarged.
    if (dpi > enough)
        return EncodedPicture{TRY(encode_jpeg(TRY(scale_down(picture, enough / dpi)), quality)), "jpeg"};
    return EncodedPicture{TRY(encode_jpeg(picture, quality)), "jpeg"};
}

}  // namespace lumora::docx
