#include "preprocess/red_seal.h"

#include <algorithm>
#include <opencv2/imgproc.hpp>

#include "base/numbers.h"
#include "preprocess/opencv_view.h"
#include "preprocess/page_sketch.h"

namespace lumora::preprocess {
namespace {

constexpr int shrink = 2;   // of the sketch for the search
constexpr int reddish = 8;  // lead of the red channel from which a pixel may hold stamp ink

bool is_red(const cv::Vec3b& p) {
    return p[0] > 80 && p[0] - p[1] > 22 && p[0] - p[2] > 22;
}

float percentile(std::vector<uchar> values, double share) {
    if (values.empty()) return 0;
    const auto at =
        values.begin() + static_cast<std::ptrdiff_t>(share * static_cast<double>(values.size() - 1));
    std::ranges::nth_element(values, at);
    return *at;
}

bool is_seal_shape(const cv::Rect& box, int red_pixels, cv::Size page) {
    const int longer = std::max(box.width, box.height), shorter = std::min(box.width, box.height);
    const int side = std::max(page.width, page.height);
    if (33 * longer < side || 3 * longer > side) return false;
    if (10 * red_pixels > 6 * box.area()) return false;  // an emblem or a bar
    // A seal over the edges of several sheets leaves a slice on each.
    const bool cut =
        box.x <= 1 || box.y <= 1 || box.br().x >= page.width - 1 || box.br().y >= page.height - 1;
    return cut ? 6 * shorter > longer : 2 * shorter >= longer && 33 * shorter >= side;
}

RedSeal measure_seal(const cv::Mat& page, const cv::Mat& red, const cv::Mat& joined, const cv::Rect& box) {
    RedSeal seal;
    std::vector<cv::Point> points, hull;
    cv::findNonZero(joined, points);
    cv::convexHull(points, hull);
    for (const cv::Point& p : hull)
        seal.outline.push_back(
            {static_cast<float>((p.x + box.x) * shrink), static_cast<float>((p.y + box.y) * shrink)});
    std::vector<uchar> stamp, paper[3];
    for (int y = box.y; y < box.br().y; ++y)
        for (int x = box.x; x < box.br().x; ++x) {
            const auto& pixel = page.at<cv::Vec3b>(y, x);
            if (red.at<uchar>(y, x)) {
                stamp.push_back(pixel[0]);
            } else {
                for (int c = 0; c < 3; ++c) paper[c].push_back(pixel[c]);
            }
        }
    for (std::size_t c = 0; c < 3; ++c) seal.paper[c] = std::max(percentile(paper[c], 0.8), 1.0f);
    seal.stamp = std::min(percentile(stamp, 0.25), seal.paper[0] - 1);
    seal.black = 0.25f * seal.stamp;
    return seal;
}

}  // namespace

std::vector<RedSeal> find_red_seals(const PageSketch& sketch) {
    if (sketch.width() < shrink || sketch.height() < shrink) return {};
    cv::Mat page, joined, labels, stats, centers;
    cv::resize(mat_view(sketch.color), page, {sketch.width() / shrink, sketch.height() / shrink}, 0, 0,
               cv::INTER_AREA);
    cv::Mat red(page.size(), CV_8U);
    std::transform(page.begin<cv::Vec3b>(), page.end<cv::Vec3b>(), red.begin<uchar>(),
                   [](const cv::Vec3b& pixel) { return is_red(pixel) ? 255 : 0; });
    if (cv::countNonZero(red) == 0) return {};
    cv::morphologyEx(red, joined, cv::MORPH_CLOSE, cv::getStructuringElement(cv::MORPH_ELLIPSE, {9, 9}));
    std::vector<RedSeal> seals;
    const int count = cv::connectedComponentsWithStats(joined, labels, stats, centers);
    for (int i = 1; i < count; ++i) {
        const int* s = stats.ptr<int>(i);
        const cv::Rect box(s[cv::CC_STAT_LEFT], s[cv::CC_STAT_TOP], s[cv::CC_STAT_WIDTH],
                           s[cv::CC_STAT_HEIGHT]);
        if (is_seal_shape(box, cv::countNonZero(red(box)), page.size()))
            seals.push_back(measure_seal(page, red, labels(box) == i, box));
    }
    return seals;
}

void lift_red_seal(RgbImage& image, const RedSeal& seal, int scale) {
    const cv::Rect whole(0, 0, static_cast<int>(image.width()), static_cast<int>(image.height()));
    const int margin = 2 * shrink * scale;  // the outline is coarse, and ink bleeds
    std::vector<cv::Point> outline;
    for (const Point& p : seal.outline)
        outline.emplace_back(static_cast<int>(p.x) * scale, static_cast<int>(p.y) * scale);
    cv::Rect box = cv::boundingRect(outline);
    box = cv::Rect(box.x - margin, box.y - margin, box.width + 2 * margin, box.height + 2 * margin) & whole;
    if (box.empty()) return;
    cv::Mat zone = cv::Mat::zeros(box.size(), CV_8U);
    for (cv::Point& p : outline) p -= box.tl();
    cv::fillConvexPoly(zone, outline, cv::Scalar(255));
    cv::polylines(zone, outline, true, cv::Scalar(255), 2 * margin);
    cv::Mat pixels = mat_view(image)(box);
    for (int y = 0; y < box.height; ++y)
        for (int x = 0; x < box.width; ++x) {
            auto& pixel = pixels.at<cv::Vec3b>(y, x);
            if (!zone.at<uchar>(y, x) || pixel[0] - std::min(pixel[1], pixel[2]) < reddish) continue;
            // The red channel hardly sees the stamp: stretched until the stamp is as bright as paper,
            // it shows what lies beneath.
            const auto red = static_cast<float>(pixel[0]);
            const float light = std::clamp((red - seal.black) / (seal.stamp - seal.black), 0.0f, 1.0f);
            for (int c = 0; c < 3; ++c) {
                const float black = std::min(red, seal.black);
                pixel[c] =
                    to_integer<uchar>(black + light * (seal.paper[static_cast<std::size_t>(c)] - black));
            }
        }
}

}  // namespace lumora::preprocess
