/*
 * Encodes a picture as PNG when it has few colours, which keeps its lines exact, and otherwise as
 * JPEG, scaled down when its resolution is above 220 dpi. The colour count decides the format, the
 * options and whether scaling is allowed.
 */
#include "export/docx/encode_picture.h"

#include <opencv2/imgcodecs.hpp>
#include <opencv2/imgproc.hpp>
#include <unordered_set>

namespace lumora::docx {
namespace {

bool has_few_colors(const RgbImage& picture) {
    constexpr std::size_t few = 256;
    std::unordered_set<std::uint32_t> colors;
    std::uint32_t last = 0xFFFFFF;
    for (std::uint32_t y = 0; y < picture.height(); ++y) {
        const auto row = picture.row(y);
        for (std::size_t i = 0; i + 2 < row.size(); i += 3) {
            const std::uint32_t color = row[i] | row[i + 1] << 8 | row[i + 2] << 16;
            // Runs of one colour skip the set. With 256 colours in it a picture still passes; the
            // next new one ends the scan.
            if (color != last && colors.insert(color).second && colors.size() > few) return false;
            last = color;
        }
    }
    return true;
}

}  // namespace

Result<EncodedPicture> encode_picture(const RgbImage& picture, float dpi) {
    const bool drawing = has_few_colors(picture);
    const std::vector<int> options = drawing ? std::vector<int>{cv::IMWRITE_PNG_COMPRESSION, 9}
                                             : std::vector<int>{cv::IMWRITE_JPEG_QUALITY, 85};
    try {
        // Borrows the pixels without a copy, so the rows must lie end to end. The const_cast holds
        // because cvtColor only reads the view.
        const cv::Mat view(static_cast<int>(picture.height()), static_cast<int>(picture.width()), CV_8UC3,
                           const_cast<std::uint8_t*>(picture.row(0).data()));
        cv::Mat colors;
        cv::cvtColor(view, colors, cv::COLOR_RGB2BGR);
        constexpr float enough = 220;
        // At 300 dpi, 3000 pixels become 2200. A drawing keeps its pixels, since averaging would
        // blend new colours into it.
        if (!drawing && dpi > enough)
            cv::resize(colors, colors, {}, enough / dpi, enough / dpi, cv::INTER_AREA);
        std::vector<uchar> bytes;
        if (cv::imencode(drawing ? ".png" : ".jpg", colors, bytes, options))
            return EncodedPicture{{bytes.begin(), bytes.end()}, drawing ? "png" : "jpeg"};
        return fail("Không thể mã hóa ảnh");
    } catch (const cv::Exception& error) {
        return fail("Không thể mã hóa ảnh", Error(error.err));
    }
}

}  // namespace lumora::docx
