#include "recognition/formulas.h"

#include <gtest/gtest.h>

#include <opencv2/imgproc.hpp>

#include "base/text.h"
#include "preprocess/opencv_view.h"
#include "preprocess/page_sketch.h"

namespace lumora::recognition {
namespace {

TEST(Formulas, AreLaidInOneRow) {
    GrayImage page = GrayImage::create(900, 400, 255).value();
    const cv::Mat pixels = preprocess::mat_view(page);
    const auto print = [&](const char* text, int x, int y) {
        cv::putText(pixels, text, {x, y}, cv::FONT_HERSHEY_SIMPLEX, 1, {}, 3);
    };
    print("Hai phan so nay bang nhau", 60, 80);
    print("k", 300, 250), print("6", 385, 232), print("15", 375, 270);
    cv::line(pixels, {335, 234}, {355, 234}, {}, 2), cv::line(pixels, {335, 242}, {355, 242}, {}, 2);
    cv::polylines(pixels, std::vector<cv::Point>{{440, 242}, {447, 250}, {458, 218}, {510, 218}}, false, {},
                  2);
    print("23", 463, 250);
    cv::line(pixels, {372, 240}, {420, 240}, {}, 2), cv::line(pixels, {372, 222}, {379, 222}, {}, 2);
    const std::vector<Line> lines = {
        {.polygon = box_polygon({60, 50, 520, 90}), .text = "Hai phân số này bằng nhau"},
        {.polygon = box_polygon({300, 225, 355, 255}), .text = "k ="}};
    const std::vector<Formula> formulas = find_formulas(page, lines);
    ASSERT_EQ(formulas.size(), 1u);
    ASSERT_EQ(formulas[0].fractions.size(), 1u);
    const auto [row, parts] = lay_in_one_row(page, formulas[0]);
    const int middle = static_cast<int>(row.height()) / 2;
    const auto pieces = preprocess::find_blobs(preprocess::find_ink(row, 50));
    EXPECT_EQ(pieces.size(), 11u);  // k = -6 / 1 5 √ 2 3
    EXPECT_EQ(parts.size(), 3u);
    for (const preprocess::Blob& piece : pieces) EXPECT_NEAR((piece.top + piece.bottom) / 2, middle, 6);
    EXPECT_TRUE(find_formulas(page, {lines.data(), 1}).empty());
}

TEST(Formulas, HaveBracketsAroundPartsWithSeveralTerms) {
    const struct {
        const char* read;
        std::vector<FormulaRow::Part> parts;  // in letters
        const char* typed;
    } formulas[] = {
        {"x = –b±√ b²–4ac / 2a", {{4, 15}, {18, 20}, {9, 15}}, "x = (–b±√ (b²–4ac)) / 2a"},
        {"f(x) = f(x)/x+5", {{7, 11}, {12, 15}}, "f(x) = f(x)/(x+5)"},
        {"x = –b / a", {{4, 6}, {9, 10}}, "x = –b / a"},
    };
    for (auto [read, parts, typed] : formulas) {
        Line line{.text = read};
        float x = 0;
        for (const std::string_view word : split_words(read)) {
            const float end = x + 10 * static_cast<float>(count_characters(word));
            line.words.push_back({.span = WordSpan{.x0 = x, .x1 = end, .text = std::string(word)}});
            x = end + 10;
        }
        for (FormulaRow::Part& part : parts) part = {10 * part.left, 10 * part.right};
        set_brackets(line, parts);
        EXPECT_EQ(line.text, typed);
    }
}

TEST(Formulas, AreTypedWithBlanksAroundEqualsSignsOnly) {
    const struct {
        const char *read, *typed;
    } formulas[] = {
        {"x = ( – b ±√ (b² – 4 ac)) /2a", "x = (–b±√(b²–4ac))/2a"},
        {"x₁+ x₂= – b/a , x₁ x₂= c/a", "x₁+x₂ = –b/a, x₁x₂ = c/a"},
        {"√x²+8≤ 3 x +2/8", "√x²+8 ≤ 3x+2/8"},
        {"d = 15/2 cm", "d = 15/2 cm"},
        {"x = 1/2 và y = 3/4", "x = 1/2 và y = 3/4"},
    };
    for (const auto& [read, typed] : formulas) EXPECT_EQ(with_typed_blanks(read), typed);
}

}  // namespace
}  // namespace lumora::recognition
