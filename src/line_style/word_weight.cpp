#include "line_style/word_weight.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <opencv2/imgproc.hpp>

#include "base/levels.h"
#include "base/text.h"
#include "preprocess/letter_network.h"
#include "preprocess/opencv_view.h"

namespace lumora::line_style {
namespace {

#include "line_style/letter_styles.inc"

constexpr int high = 24, wide = 20;                       // pixels of a piece of a word
constexpr int row_height = 12;                            // that the row of small letters is scaled to
constexpr int step = 7;                                   // distance of the pieces
constexpr float least_bold = -0.5f, least_italic = 0.5f;  // logarithms of odds, for each piece
constexpr float least_bold_sans = 0.5f;                   // its thin strokes are as wide as the others

const preprocess::LetterNetwork<std::size_t{high} * wide, std::size(styles_offsets), 2> style_network(
    styles_weights, styles_offsets, styles_shares, styles_base);

// The ink of a line of text, scaled so that its letters have one size.
struct ScaledRow {
    cv::Mat ink;     // 0 paper, 255 ink
    float left = 0;  // of the row in the image
    float scale = 1;
    float blur = 0;
};

// Grey levels as ink, by those of the line itself. Light text on a dark ground counts as well.
// `blanks` are columns without letters.
std::optional<cv::Mat> find_line_ink(const cv::Mat& gray, const std::vector<cv::Range>& blanks) {
    LevelCounts levels;
    for (int y = 0; y < gray.rows; ++y) {
        const std::span<const uchar> row(gray.ptr(y), static_cast<std::size_t>(gray.cols));
        levels.add(row);
        for (const cv::Range& blank : blanks) levels.add(row.subspan(blank.start, blank.size()), -1);
    }
    const int low = levels.at(0.02), high_level = levels.at(0.98);
    if (high_level - low < 50) return std::nullopt;
    const bool dark_on_light = 2 * levels.at(0.5) > low + high_level;
    const int paper = levels.at(dark_on_light ? 0.8 : 0.2), full = dark_on_light ? low : high_level;
    if (paper == full) return std::nullopt;
    cv::Mat table(1, 256, CV_8U), ink;
    for (int level = 0; level < 256; ++level) {
        const float share = static_cast<float>(paper - level) / static_cast<float>(paper - full);
        table.at<uchar>(level) = share < 0.15f ? 0 : static_cast<uchar>(255 * std::min(share, 1.0f));
    }
    cv::LUT(gray, table, ink);
    for (const cv::Range& blank : blanks) ink.colRange(blank).setTo(0);
    return ink;
}

// A rule of a table along the line would count as its letters.
void clear_rules(cv::Mat& ink) {
    if (ink.cols < 5 * ink.rows) return;
    for (int y = 0; y < ink.rows; ++y)
        if (20 * cv::countNonZero(ink.row(y)) > 19 * ink.cols) ink.row(y).setTo(0);
}

// The rows of pixels that hold small letters, or capitals in a line of capitals.
cv::Range find_letter_rows(const cv::Mat& ink) {
    cv::Mat sums;
    cv::reduce(ink, sums, 1, cv::REDUCE_SUM, CV_32F);
    cv::blur(sums, sums, {1, 3}, {-1, -1}, cv::BORDER_CONSTANT);
    double most = 0;
    cv::minMaxLoc(sums, nullptr, &most);
    cv::Range rows;
    // In a word or two the feet of the letters alone can hold most of the ink.
    for (const double share : {0.48, 0.3, 0.2}) {
        rows = {ink.rows, 0};
        for (int y = 0; y < ink.rows; ++y)
            if (sums.at<float>(y) > share * most) {
                rows.start = std::min(rows.start, y);
                rows.end = y + 1;
            }
        if (4 * rows.size() > ink.rows) break;
    }
    return rows;
}

float measure_blur(const cv::Mat& ink) {
    const int some = cv::countNonZero(ink >= 64), full = cv::countNonZero(ink >= 192);
    return static_cast<float>(some - full) / static_cast<float>(std::max(full, 1));
}

std::optional<ScaledRow> scale_row(const GrayImage& image, const std::vector<Word>& words) {
    std::optional<Box> box;
    for (const Word& word : words)
        if (!has_leader(word)) box = box ? united(*box, word.box) : word.box;
    if (!box) return std::nullopt;
    const PixelRect rect = pixels_of(*box, image.width(), image.height());
    if (rect.width < 6 || rect.height < 6) return std::nullopt;
    const cv::Mat gray = preprocess::mat_view(image)(cv::Rect(rect.x, rect.y, rect.width, rect.height));
    std::vector<cv::Range> blanks;
    for (const Word& word : words) {
        const auto column = [&](float x) {
            return std::clamp(static_cast<int>(std::lround(x)) - static_cast<int>(rect.x), 0, gray.cols);
        };
        if (has_leader(word)) blanks.emplace_back(column(word.box.x0), column(word.box.x1));
    }
    std::optional<cv::Mat> ink = find_line_ink(gray, blanks);
    if (!ink) return std::nullopt;
    clear_rules(*ink);
    const cv::Range letters = find_letter_rows(*ink);
    if (letters.size() < 5) return std::nullopt;
    const auto height = static_cast<float>(letters.size());
    const int first = static_cast<int>(std::lround(static_cast<float>(letters.start) - 0.6f * height));
    const int last = static_cast<int>(std::lround(static_cast<float>(letters.start) + 1.4f * height));
    cv::Mat strip = cv::Mat::zeros(last - first, ink->cols, CV_8U);
    const cv::Range inside(std::max(first, 0), std::min(last, ink->rows));
    ink->rowRange(inside).copyTo(strip.rowRange(inside.start - first, inside.end - first));

    ScaledRow row{{}, static_cast<float>(rect.x), row_height / height, measure_blur(ink->rowRange(letters))};
    const int width =
        std::max(wide, static_cast<int>(std::lround(static_cast<float>(ink->cols) * row.scale)));
    cv::resize(strip, row.ink, {width, high}, 0, 0, row.scale < 1 ? cv::INTER_AREA : cv::INTER_LINEAR);
    cv::copyMakeBorder(row.ink, row.ink, 0, 0, wide, wide, cv::BORDER_CONSTANT, cv::Scalar(0));
    return row;
}

Evidence judge_word(const ScaledRow& row, const Box& box, bool sans) {
    const float left = (box.x0 - row.left) * row.scale, width = box.width() * row.scale;
    const int count = std::max(1, static_cast<int>(std::lround(width / step)));
    Evidence evidence;
    for (int i = 0; i < count; ++i) {
        const float middle = left + (static_cast<float>(i) + 0.5f) * width / static_cast<float>(count);
        const int x = static_cast<int>(std::lround(middle - wide / 2.0f)) + wide;
        if (x < 0 || x + wide > row.ink.cols) continue;
        std::array<float, std::size_t{high} * wide> piece;
        for (int y = 0; y < high; ++y)
            for (int dx = 0; dx < wide; ++dx)
                piece[static_cast<std::size_t>(y * wide + dx)] =
                    static_cast<float>(row.ink.at<uchar>(y, x + dx)) / 255;
        const auto [bold, italic] = style_network.judge(piece);
        evidence.bold += bold - (sans ? least_bold_sans : least_bold);
        evidence.italic += italic - least_italic;
        ++evidence.pieces;
    }
    return evidence;
}

}  // namespace

bool has_leader(const Word& word) {
    return word.text.contains("...") || word.text.contains("…") || word.text.contains("___");
}

bool is_ordinal(std::string_view text) {
    const std::size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
    return digits >= 1 && digits <= 3 && digits + 1 == text.size() &&
           (text.back() == '.' || text.back() == ':');
}

std::size_t count_shown_letters(const std::vector<Word>& words) {
    std::size_t letters = 0;
    for (const Word& word : words) letters += has_leader(word) ? 0 : count_characters(word.text);
    return letters;
}

std::optional<float> weigh_words(const GrayImage& image, std::vector<Word>& words, bool sans) {
    if (count_shown_letters(words) < 2 && std::ranges::none_of(words, is_in_capitals, &Word::text))
        return std::nullopt;
    const std::optional<ScaledRow> row = scale_row(image, words);
    if (!row) return std::nullopt;
    for (Word& word : words) {
        // A dash or a colon tells nothing either.
        if (has_leader(word) || count_letters_and_digits(word.text) == 0) continue;
        word.evidence = judge_word(*row, word.box, sans);
        if (count_letters(word.text) == 0) word.evidence.italic /= 6;  // figures slant little
    }
    return row->blur;
}

}  // namespace lumora::line_style
