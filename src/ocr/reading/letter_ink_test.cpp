#include "ocr/reading/letter_ink.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"

namespace lumora::ocr {
namespace {

// A row of straight strokes, 40 pixels high; `leans` tells how far each head lies to the right of its foot.
// `text` is what they were read as, with blanks between some.
std::u32string read_strokes(std::initializer_list<int> leans, std::u32string text) {
    Page page;
    page.ink = GrayImage::create(300, 60).value();
    cv::Mat ink = preprocess::mat_view(page.ink);
    ink.setTo(0);
    int x = 10;
    for (const int lean : leans) {
        const std::vector<cv::Point> corners = {{x, 49}, {x + 6, 49}, {x + 6 + lean, 10}, {x + lean, 10}};
        cv::fillConvexPoly(ink, corners, cv::Scalar(255));
        x += 30;
    }
    page.blobs = find_blobs(page.ink);
    Row row{.left = 10, .right = x, .top = 10, .bottom = 50, .height = 40, .widest = 20};
    for (std::size_t i = 0; i < page.blobs.size(); ++i) row.blobs.push_back(static_cast<int>(i));
    std::vector<Letter> letters;
    auto next = page.blobs.begin();
    for (const char32_t c : text) {
        const Blob& b = c == U' ' ? *next : *next++;
        letters.push_back({c, c == U' ' ? b.left - 5.0f : static_cast<float>(b.left + b.right) / 2, 0.9f});
    }
    read_slashes(letters, page, row, 0);
    std::ranges::transform(letters, text.begin(), &Letter::character);
    return text;
}

TEST(LetterInk, TellsSlashesFromUprightStrokesAndItalics) {
    EXPECT_EQ(read_strokes({0, 0, 10, 0, 0}, U"Hl I Il"), U"Hl / Il");
    EXPECT_EQ(read_strokes({10, 10, 10, 10, 10}, U"Hl I Il"), U"Hl I Il");
    EXPECT_EQ(read_strokes({0, 0, 10, 0, 0}, U"Hl IIl"), U"Hl IIl");  // "quản lý" in italics
}

}  // namespace
}  // namespace lumora::ocr
