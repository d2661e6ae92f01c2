#include "line_style/typeface.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <opencv2/imgproc.hpp>
#include <optional>
#include <span>
#include <vector>

#include "base/levels.h"
#include "base/percentile_of.h"
#include "base/text.h"
#include "preprocess/opencv_view.h"
#include "store/line_flags.h"
#include "words/word_records.h"

namespace lumora::line_style {
namespace {

// How long the stretches of ink in the rows of a picture are, the shortest first.
std::vector<float> stretches(const cv::Mat& ink) {
    constexpr int shortest = 2, longest = 19;
    std::array<std::size_t, longest + 1> counts{};
    for (int y = 0; y < ink.rows; ++y) {
        const auto* const row = ink.ptr<uchar>(y);
        for (int x = 0, length = 0; x <= ink.cols; ++x) {
            if (x < ink.cols && row[x]) {
                ++length;
                continue;
            }
            if (length >= shortest && length <= longest) ++counts[static_cast<std::size_t>(length)];
            length = 0;
        }
    }
    std::vector<float> lengths;
    for (std::size_t length = shortest; length <= longest; ++length)
        lengths.insert(lengths.end(), counts[length], static_cast<float>(length));
    return lengths;
}

float mean(std::span<const float> values) {
    return std::accumulate(values.begin(), values.end(), 0.0f) / static_cast<float>(values.size());
}

// The thin strokes of a line against its stems: serifs and the joints of letters are thin, and a type
// without serifs has one width for all strokes.
std::optional<float> evenness(const GrayImage& image, const Box& box) {
    constexpr int height = 80, most_width = 1600;
    constexpr std::size_t fewest = 50;
    PixelRect rect = pixels_of(box, image.width(), image.height());
    if (rect.height < 14 || rect.width < 100) return std::nullopt;
    const double scale = double{height} / static_cast<double>(rect.height);
    const int width = std::min(static_cast<int>(rect.width), static_cast<int>(most_width / scale));
    cv::Mat ink;
    cv::resize(preprocess::mat_view(image)(cv::Rect(rect.x, rect.y, width, rect.height)), ink, {}, scale,
               scale, cv::INTER_CUBIC);
    const LevelCounts levels({ink.data, ink.total()});
    cv::threshold(ink, ink, (levels.at(0.95) + levels.at(0.01)) / 2.0, 255, cv::THRESH_BINARY_INV);
    const std::vector<float> stems = stretches(ink);
    const std::vector<float> strokes = stretches(ink.t());
    if (stems.size() < fewest || strokes.size() < fewest) return std::nullopt;
    const std::size_t share = stems.size() * 3 / 10;
    return mean(std::span(strokes).first(strokes.size() * 2 / 5)) /
           mean(std::span(stems).subspan(share, stems.size() - 2 * share));
}

// Lines of which `share` are letters.
std::vector<const Line*> find_telling_lines(std::span<const Line> lines, float share) {
    constexpr std::size_t fewest_letters = 8;
    std::vector<const Line*> telling;
    for (const Line& line : lines)
        if (const std::size_t letters = count_letters(line.text);
            line.score >= 0.9f && letters >= fewest_letters &&
            static_cast<float>(letters) >= share * static_cast<float>(count_characters(line.text)))
            telling.push_back(&line);
    return telling;
}

}  // namespace

void tag_sans_lines(const GrayImage& image, std::span<Line> lines, const Task& task) {
    constexpr std::size_t fewest = 4, most = 16;
    constexpr float surely_sans = 0.58f, surely_serif = 0.45f;
    if (find_letter_width(lines)) return;  // the strokes of a typewriter are even, too
    std::vector<const Line*> telling = find_telling_lines(lines, 0.6f);
    if (telling.size() < fewest) telling = find_telling_lines(lines, 0.5f);  // formulas
    std::vector<std::optional<float>> judged(std::min(telling.size(), most));
    task.for_each(judged.size(), [&](std::size_t i) {
        judged[i] = evenness(image, polygon_box(telling[i * telling.size() / judged.size()]->polygon));
    });
    std::erase(judged, std::nullopt);
    if (judged.size() < fewest) return;
    const auto usual = [&](double share) {
        return percentile_of(judged, share, [](const auto& own) { return *own; });
    };
    // Slanted letters and spread ink look even. Titles with serifs don't, and those without hardly less than
    // other text.
    if (usual(0.25) < surely_serif || usual(0.5) < surely_sans) return;
    for (Line& line : lines) add_flag(line, flag::sans);
}

}  // namespace lumora::line_style
