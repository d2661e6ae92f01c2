#include "recognition/page.h"

#include <gtest/gtest.h>

#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"

namespace lumora::recognition {

TEST(RecognizePage, SaysThatSomeOfTooMuchPrintWasNotRead) {
    RgbImage picture = *RgbImage::create(2400, 2500);
    cv::Mat pixels = preprocess::mat_view(picture);
    for (int y = 40; y < 2480; y += 30)
        for (int x = 20; x < 2380; x += 34)
            cv::putText(pixels, std::to_string(2 + (x + y) % 8), {x, y}, cv::FONT_HERSHEY_SIMPLEX, 0.5, {}, 1,
                        cv::LINE_AA);
    PageRequest request;
    request.options.detect_tables = request.options.detect_layout = false;
    const Page page = recognize_page(Models(), picture, request).value().page;
    EXPECT_GT(page.lines.size(), 4000u);
    EXPECT_NE(page.error.value_or("").find("một phần chưa được đọc"), std::string::npos);
}

}  // namespace lumora::recognition
