#include "preprocess/letters.h"

#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"

namespace lumora::preprocess {

std::vector<PixelRect> find_letters(const GrayImage& ink) {
    if (ink.empty()) return {};
    cv::Mat labels, stats, centers;
    const int count = cv::connectedComponentsWithStats(mat_view(ink), labels, stats, centers);
    std::vector<PixelRect> letters;
    for (int i = 1; i < count; ++i) {
        const int* s = stats.ptr<int>(i);
        const int width = s[cv::CC_STAT_WIDTH], height = s[cv::CC_STAT_HEIGHT];
        const int longer = std::max(width, height), shorter = std::min(width, height);
        if (longer >= 8 && longer <= 48 && 3 * shorter >= longer)
            letters.push_back({s[cv::CC_STAT_LEFT], s[cv::CC_STAT_TOP], width, height});
    }
    return letters;
}

}  // namespace lumora::preprocess
