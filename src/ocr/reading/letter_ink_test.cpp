#include "ocr/reading/letter_ink.h"

#include <gtest/gtest.h>

#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"

namespace lumora::ocr {
namespace {

// A row of straight strokes, 40 pixels high; `leans` tells how far each head lies to the right of its foot.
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
    std::vector<Letter> letters;
    for (std::size_t i = 0; i < page.blobs.size(); ++i) {
        row.blobs.push_back(static_cast<int>(i));
        const Blob& b = page.blobs[i];
        letters.push_back({text[i], static_cast<float>(b.left + b.right) / 2, 0.9f});
    }
    read_slashes(letters, page, row, 0);
    for (std::size_t i = 0; i < letters.size(); ++i) text[i] = letters[i].character;
    return text;
}

TEST(LetterInk, TellsSlashesFromUprightStrokesAndItalics) {
    EXPECT_EQ(read_strokes({0, 0, 10, 0, 0}, U"HlIIl"), U"Hl/Il");
    EXPECT_EQ(read_strokes({10, 10, 10, 10, 10}, U"HlIIl"), U"HlIIl");
}

}  // namespace
}  // namespace lumora::ocr
