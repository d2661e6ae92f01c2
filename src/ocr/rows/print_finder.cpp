#include "ocr/rows/print_finder.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <opencv2/imgproc.hpp>
#include <utility>

#include "preprocess/opencv_view.h"

namespace lumora::ocr {
namespace {

// Height in the model's picture, where small letters have 16: the usual letter of a page lies between small
// ones and capitals.
constexpr double usual_letter = 21;
constexpr int side_step = 16;  // its sides are multiples of this

int whole_steps(double length) {
    return std::max(1, static_cast<int>(std::ceil(length / side_step))) * side_step;
}

}  // namespace

Result<std::shared_ptr<const PrintFinder>> PrintFinder::shared() {
    static std::mutex lock;
    static std::shared_ptr<const PrintFinder> finder;
    const std::lock_guard guard(lock);
    if (!finder)
        finder.reset(
            new PrintFinder(TRY(create_onnx_session(TRY(get_onnx_environment()), "print-finder", 1))));
    return finder;
}

Result<GrayImage> PrintFinder::find(const GrayImage& page, PixelRect area, int letter, int paper) const {
    GrayImage result = TRY(GrayImage::create(area.width, area.height));
    const double scale = usual_letter / letter;
    // Each pixel takes 200 bytes in the model, and the grain of a printed photograph passes for tiny letters.
    constexpr double most_pixels = 0.5e6;
    const int around = 8 * letter;  // what the model sees beside a pixel
    const int length = std::max(area.width, area.height), half = length / 2;
    if (area.width * scale * area.height * scale > most_pixels && length > 4 * around) {
        const auto part = [&](int from, int to) {
            return area.width == length ? cv::Rect(from, 0, to - from, area.height)
                                        : cv::Rect(0, from, area.width, to - from);
        };
        for (const auto& [from, to] : {std::pair(0, half), std::pair(half, length)}) {
            const int first = std::max(0, from - around);
            const cv::Rect seen = part(first, std::min(length, to + around));
            const GrayImage found =
                TRY(find(page, {area.x + seen.x, area.y + seen.y, seen.width, seen.height}, letter, paper));
            preprocess::mat_view(found)(part(from - first, to - first))
                .copyTo(preprocess::mat_view(result)(part(from, to)));
        }
        return result;
    }
    const int inked_width = std::max(1, static_cast<int>(area.width * scale));
    const int inked_height = std::max(1, static_cast<int>(area.height * scale));
    const int width = whole_steps(inked_width), height = whole_steps(inked_height);
    const cv::Mat picture = preprocess::mat_view(page)(cv::Rect(area.x, area.y, area.width, area.height));
    cv::Mat small;
    cv::resize(picture, small, {inked_width, inked_height}, 0, 0,
               scale < 1 ? cv::INTER_AREA : cv::INTER_LINEAR);
    std::vector<float> pixels(static_cast<std::size_t>(width) * static_cast<std::size_t>(height), 255.0f);
    cv::Mat input(height, width, CV_32F, pixels.data());
    small.convertTo(input({0, 0, inked_width, inked_height}), CV_32F, 255.0 / std::max(paper, 1));
    cv::min(input, 255.0, input);

    const NamedInput image{"image", {1, 1, height, width}, pixels};
    const char* const output = "print";
    std::vector<FloatTensor> found = TRY(session_.run({&image, 1}, {&output, 1}));
    if (found.front().values.size() != pixels.size()) return fail("Mô hình tách nét trả về dữ liệu sai cỡ");
    const cv::Mat chances(height, width, CV_32F, found.front().values.data());
    cv::Mat large, target = preprocess::mat_view(result);
    cv::resize(chances({0, 0, inked_width, inked_height}), large, target.size(), 0, 0, cv::INTER_LINEAR);
    large.convertTo(target, CV_8U, 255);
    return result;
}

}  // namespace lumora::ocr
