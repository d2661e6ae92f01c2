#include "preprocess/page_test.h"

#include <cmath>
#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"

namespace lumora::preprocess::test {
namespace {

cv::Scalar scalar(Color color) {
    return {static_cast<double>(color >> 16), static_cast<double>(color >> 8 & 255),
            static_cast<double>(color & 255)};
}

}  // namespace

RgbImage white_page(std::uint32_t width, std::uint32_t height) {
    return std::move(*RgbImage::create(width, height));
}

void write(RgbImage& page, std::string_view text, int x, int y, int size, int stroke, Color color) {
    cv::Mat out = mat_view(page);
    const double scale = cv::getFontScaleFromHeight(cv::FONT_HERSHEY_SIMPLEX, size, stroke);
    cv::putText(out, std::string(text), {x, y}, cv::FONT_HERSHEY_SIMPLEX, scale, scalar(color), stroke,
                cv::LINE_AA);
}

void write_prose(RgbImage& page, int top, int bottom) {
    const std::string_view lines[] = {"Can cu Nghi dinh quy dinh chi tiet thi hanh Luat Dat dai;",
                                      "Theo de nghi cua Giam doc So Tai nguyen va Moi truong tai",
                                      "To trinh ngay 15 thang 8 nam 2023 ve viec phe duyet ke hoach.",
                                      "Quyet dinh nay co hieu luc ke tu ngay ky."};
    for (int y = top, line = 0; y < bottom; y += 38, ++line) write(page, lines[line % 4], 120, y);
}

void fill(RgbImage& page, int x, int y, int width, int height, Color color) {
    cv::Mat out = mat_view(page);
    cv::rectangle(out, {x, y, width, height}, scalar(color), cv::FILLED);
}

void shade_fold(RgbImage& page, int x, double depth, double reach) {
    cv::Mat out = mat_view(page);
    for (int i = 0; i < out.cols; ++i)
        out.col(i) *= (0.9 - 0.2 * i / out.cols) * (1 - depth * std::exp(-std::abs(i - x) / reach));
}

void draw_line(RgbImage& page, int x0, int y0, int x1, int y1, int width, Color color) {
    cv::Mat out = mat_view(page);
    cv::line(out, {x0, y0}, {x1, y1}, scalar(color), width, cv::LINE_AA);
}

void draw_seal(RgbImage& page, int x, int y, int radius, Color color) {
    cv::Mat out = mat_view(page);
    cv::circle(out, {x, y}, radius, scalar(color), 5, cv::LINE_AA);
    cv::circle(out, {x, y}, 2 * radius / 3, scalar(color), 2, cv::LINE_AA);
    cv::drawMarker(out, {x, y}, scalar(color), cv::MARKER_STAR, radius / 2, 5);
    for (int turn = 0; turn < 360; turn += 20) {
        const double angle = turn * CV_PI / 180;
        const cv::Point at(x + cvRound(0.83 * radius * std::cos(angle)),
                           y + cvRound(0.83 * radius * std::sin(angle)));
        cv::circle(out, at, radius / 14, scalar(color), 3, cv::LINE_AA);
    }
}

Color color_at(const RgbImage& page, int x, int y) {
    const auto pixel = page.row(static_cast<std::uint32_t>(y)).subspan(3 * static_cast<std::size_t>(x), 3);
    return static_cast<Color>(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
}

double darkness(const RgbImage& page, int x, int y, int width, int height) {
    const cv::Scalar mean = cv::mean(mat_view(page)(cv::Rect(x, y, width, height)));
    return 255 - (mean[0] + mean[1] + mean[2]) / 3;
}

}  // namespace lumora::preprocess::test
