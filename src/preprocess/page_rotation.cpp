#include <algorithm>
#include <array>
#include <cmath>
#include <opencv2/imgproc.hpp>

#include "base/text.h"
#include "preprocess/letter_network.h"
#include "preprocess/letters.h"
#include "preprocess/opencv_view.h"
#include "preprocess/page_angle.h"
#include "preprocess/page_sketch.h"

namespace lumora::preprocess {
namespace {

#include "preprocess/upright_letters.inc"

constexpr int side = 20;       // of a cut-out
constexpr float reach = 1.8f;  // its side over the letter's
constexpr std::size_t most_letters = 300;

// A turn wins when its lead over the next best, in logarithms of chances, passes both.
constexpr float least_lead = 8;
constexpr float least_lead_per_letter = 0.15f;

// The score is high when the letter stands upright.
const LetterNetwork<std::size_t{side} * side, std::size(upright_offsets), 1> network(upright_weights,
                                                                                     upright_offsets,
                                                                                     upright_shares,
                                                                                     upright_base);
using Cutout = decltype(network)::Cutout;

Cutout turned_clockwise(const Cutout& cutout) {
    Cutout turned;
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) turned[x * side + side - 1 - y] = cutout[y * side + x];
    return turned;
}

// The letter with what stands around it: neighbours and marks tell as much as its own shape.
Cutout cut_out(const cv::Mat& ink, const PixelRect& letter) {
    const float step = reach * static_cast<float>(std::max(letter.width, letter.height)) / side;
    const auto first = [&](int from, int length) {
        return static_cast<float>(from) + static_cast<float>(length) / 2 - step * (side - 1) / 2 - 0.5f;
    };
    const cv::Matx23f place(step, 0, first(letter.x, letter.width), 0, step, first(letter.y, letter.height));
    cv::Mat pixels;
    cv::warpAffine(ink, pixels, place, {side, side}, cv::INTER_LINEAR | cv::WARP_INVERSE_MAP);
    Cutout cutout;
    std::ranges::transform(pixels.begin<uchar>(), pixels.end<uchar>(), cutout.begin(),
                           [](uchar level) { return static_cast<float>(level) / 255; });
    return cutout;
}

// A letter in a cell of its own tells little: a P is a d when upside down, a 9 is a 6.
bool stands_in_a_word(const PixelRect& letter, std::span<const PixelRect> letters) {
    const int gap = std::max(letter.width, letter.height) / 2;
    return std::ranges::any_of(letters, [&](const PixelRect& other) {
        return &other != &letter && other.x - gap < letter.x + letter.width &&
               letter.x - gap < other.x + other.width && other.y - gap < letter.y + letter.height &&
               letter.y - gap < other.y + other.height;
    });
}

}  // namespace

int PagePrint::rotation() const {
    if (rotation_) return *rotation_;
    const std::size_t step = letters.size() / most_letters + 1;
    std::array<float, 4> chances{};  // logarithms, by clockwise quarter turns that the page needs
    std::size_t seen = 0;
    for (std::size_t i = 0; i < letters.size(); i += step) {
        if (!stands_in_a_word(letters[i], letters)) continue;
        ++seen;
        Cutout cutout = cut_out(mat_view(ink), letters[i]);
        std::array<float, 4> scores{};
        for (float& score : scores) {
            score = network.judge(cutout)[0];
            cutout = turned_clockwise(cutout);
        }
        const float highest = *std::ranges::max_element(scores);
        float sum = 0;
        for (const float score : scores) sum += std::exp(score - highest);
        for (std::size_t turn = 0; turn < 4; ++turn) chances[turn] += scores[turn] - highest - std::log(sum);
    }
    const auto best = std::ranges::max_element(chances);
    float next = -std::numeric_limits<float>::infinity();
    for (const float& chance : chances)
        if (&chance != &*best) next = std::max(next, chance);
    const float lead = *best - next;
    const bool clear = lead >= std::max(least_lead, least_lead_per_letter * static_cast<float>(seen));
    rotation_ = clear ? 90 * static_cast<int>(best - chances.begin()) : 0;
    return *rotation_;
}

int detect_page_rotation(const RgbImage& image) {
    if (image.width() < 100 || image.height() < 100) return 0;
    return PagePrint(sketch_page(image).gray).rotation();
}

int infer_rotation_from_line_directions(std::span<const Line> lines) {
    struct Vote {
        float weight = 0;
        int lines = 0;
        std::size_t all_lines = 0;  // short ones as well
    };
    std::array<Vote, 4> votes;  // by clockwise quarter turns that the page needs
    float all = 0;
    for (const Line& line : lines) {
        const float dx = line.polygon[1].x - line.polygon[0].x, dy = line.polygon[1].y - line.polygon[0].y;
        const float length = std::hypot(dx, dy);
        const float height =
            std::hypot(line.polygon[3].x - line.polygon[0].x, line.polygon[3].y - line.polygon[0].y);
        if (!std::isfinite(length)) continue;
        const bool level = std::abs(dx) >= std::abs(dy);
        Vote& vote = votes[level ? (dx >= 0 ? 0 : 2) : (dy >= 0 ? 3 : 1)];
        vote.all_lines += 1;
        // Short lines don't show a direction of their own.
        if (!(length > 2 * height) || count_letters(line.text) < 3) continue;
        vote.weight += length;
        vote.lines += 1;
        all += length;
    }
    for (std::size_t turn = 1; turn < 4; ++turn)
        // The heads of a table can be turned alone, over columns of figures.
        if (votes[turn].lines >= 3 && votes[turn].weight >= 0.6f * all &&
            2 * votes[turn].all_lines > lines.size())
            return 90 * static_cast<int>(turn);
    return 0;
}

}  // namespace lumora::preprocess
