#include "recognition/formulas.h"

#include <algorithm>
#include <opencv2/imgproc.hpp>
#include <optional>

#include "base/numbers.h"
#include "base/text.h"
#include "ocr/rows/blob_index.h"
#include "ocr/rows/page_rows.h"
#include "preprocess/opencv_view.h"
#include "preprocess/page_sketch.h"

namespace lumora::recognition {
namespace {

using preprocess::Blob;

class Print {
  public:
    explicit Print(const GrayImage& page)
        : blobs(preprocess::find_blobs(preprocess::find_ink(page, preprocess::text_contrast(page) * 3 / 4))),
          letter(ocr::usual_height(blobs)),
          pieces_(blobs) {}

    // None for a rule below words and for any other piece.
    [[nodiscard]] std::optional<Fraction> fraction_at(const Blob& bar) const {
        const int width = bar.width(), height = bar.height(), close = letter;
        if (10 * width < 7 * letter || width > 12 * letter || width < 3 * height || 3 * height > letter ||
            bar.area < width)
            return std::nullopt;
        const auto above = find_letters(bar, bar.top - 2 * letter, bar.top);
        const auto below = find_letters(bar, bar.bottom, bar.bottom + 2 * letter);
        if (!above || !below || above->ink.bottom + close < bar.top || below->ink.top - close > bar.bottom)
            return std::nullopt;
        return Fraction{*above, bar, *below};
    }

    // With all ink beside it.
    [[nodiscard]] Box row_around(Blob row) const {
        for (Blob last; last.width() < row.width() || last.height() < row.height();) {
            last = row;
            pieces_.for_each_near(
                row.left - 2 * letter, row.top, row.right + 2 * letter, row.bottom, [&](const Blob& b) {
                    const int middle = (b.top + b.bottom) / 2;
                    if (middle > row.top && middle < row.bottom && b.height() < 5 * letter &&
                        b.right > row.left - 2 * letter && b.left < row.right + 2 * letter)
                        row = united(row, b);
                });
        }
        return {static_cast<float>(row.left), static_cast<float>(row.top), static_cast<float>(row.right),
                static_cast<float>(row.bottom)};
    }

    const std::vector<Blob> blobs;
    const int letter;

  private:
    // What stands between these heights at a bar, as one. What does so by half only stands beside a fraction,
    // and words go on beyond a rule below them.
    [[nodiscard]] std::optional<Fraction::Part> find_letters(const Blob& bar, int top, int bottom) const {
        std::optional<Blob> own;
        std::vector<int> feet;
        Blob all = bar;
        const auto for_each_at_bar = [&](int from, int to, const auto& take) {
            pieces_.for_each_near(bar.left - letter, from, bar.right + letter, to, [&](const Blob& b) {
                const int middle = (b.left + b.right) / 2;
                if (middle > bar.left - letter && middle < bar.right + letter)
                    take(b, middle > bar.left && middle < bar.right);
            });
        };
        for_each_at_bar(top, bottom, [&](const Blob& b, bool is_own) {
            if (5 * b.height() <= 2 * letter ||
                5 * (std::min(b.bottom, bottom) - std::max(b.top, top)) <= 4 * b.height())
                return;
            all = united(all, b);
            if (!is_own) return;
            own = own ? united(*own, b) : b;
            if (5 * b.height() > 4 * letter) feet.push_back(b.bottom);  // no lowered figure
        });
        if (!own || all.width() > bar.width() + 3 * letter / 4) return std::nullopt;
        const Blob letters = *own;
        for_each_at_bar(letters.top, letters.bottom, [&](const Blob& b, bool is_own) {  // a minus
            if (is_own && b.top > letters.top && b.bottom < letters.bottom) own = united(*own, b);
        });
        return Fraction::Part{*own, feet.empty() ? own->bottom : percentile(std::move(feet), 0.3)};
    }

    ocr::BlobIndex pieces_;
};

bool has_words(const Line& line) {
    constexpr std::size_t shortest = 4;
    return std::ranges::any_of(split_words(line.text), [](std::string_view word) {
        return count_letters(word) >= shortest && count_letters(word) == count_characters(word);
    });
}

// The bar over what stands below a root: the sign alone tells as much, and with the bar it passes for a
// frame.
void take_off_root_bars(cv::Mat& row, int shortest, const cv::Scalar& paper) {
    GrayImage copy = GrayImage::create_unset(row.cols, row.rows).value();
    row.copyTo(preprocess::mat_view(copy));
    const GrayImage ink = preprocess::find_ink(copy, preprocess::text_contrast(copy) / 2);
    cv::Mat bars;
    cv::morphologyEx(preprocess::mat_view(ink), bars, cv::MORPH_OPEN, cv::Mat::ones(1, shortest, CV_8U));
    cv::dilate(bars, bars, cv::Mat::ones(3, 3, CV_8U));
    row.setTo(paper, bars);
}

// "4 ac" and "x₁ x₂". What is no other name in the formula can be a unit: "5 cm".
bool are_factors(char32_t figure, char32_t name, std::u32string_view formula) {
    constexpr std::u32string_view figures = U"0123456789₀₁₂₃₄₅₆₇₈₉⁰¹²³⁴⁵⁶⁷⁸⁹";
    return figures.contains(figure) && is_alphabetic(name) && std::ranges::count(formula, name) > 1;
}

}  // namespace

std::string with_typed_blanks(std::string_view formula) {
    constexpr std::u32string_view equals = U"=≈≠≤≥<>", joins = U"+-–±·/√";
    const std::u32string old = to_utf32(formula);
    std::u32string text;
    for (std::size_t i = 0; i < old.size(); ++i) {
        const char32_t last = i > 0 ? old[i - 1] : U' ', next = i + 1 < old.size() ? old[i + 1] : U' ';
        if (equals.contains(old[i]))
            text += {U' ', old[i], U' '};
        else if (old[i] != U' ' || !(joins.contains(last) || joins.contains(next) || next == U',' ||
                                     are_factors(last, next, old)))
            text += old[i];
    }
    return join(split_words(to_utf8(text)), " ");
}

std::vector<Formula> find_formulas(const GrayImage& page, std::span<const Line> lines) {
    std::vector<Formula> formulas;
    if (std::ranges::none_of(lines, [](const Line& line) { return line.text.contains('='); }))
        return formulas;
    const Print print(page);
    for (const Blob& bar : print.blobs) {
        const auto fraction = print.fraction_at(bar);
        if (!fraction) continue;
        const Box box = print.row_around(united(fraction->above.ink, fraction->below.ink));
        const auto known = std::ranges::find_if(
            formulas, [&](const Formula& formula) { return formula.box.contains(box.center()); });
        const bool in_text = std::ranges::any_of(lines, [&](const Line& line) {
            return has_words(line) && shared_area(polygon_box(line.polygon), box) > 0;
        });
        if (known != formulas.end()) {
            known->fractions.push_back(*fraction);
            known->box = united(known->box, box);
        } else if (!in_text) {
            formulas.push_back({box, print.letter, {*fraction}});
        }
    }
    return formulas;
}

GrayImage lay_in_one_row(const GrayImage& page, const Formula& formula) {
    const cv::Mat print = preprocess::mat_view(page);
    const PixelRect whole = pixels_of(formula.box, page.width(), page.height());
    const std::vector<std::uint8_t> levels(print.ptr(whole.y) + whole.x,
                                           print.ptr(whole.y) + whole.x + whole.width);
    const cv::Scalar paper = percentile(levels, 0.5);
    std::vector<cv::Mat> parts = {cv::Mat(2 * whole.height, whole.height / 2, CV_8U, paper)};
    const auto add = [&](int left, int right, int top, int bottom, int middle) {
        if (left >= right) return;
        parts.emplace_back(2 * whole.height, right - left, CV_8U, paper);
        const int start = whole.height - middle + top;
        print(cv::Range(top, bottom), cv::Range(left, right))
            .copyTo(parts.back().rowRange(start, start + bottom - top));
    };
    // On the row's baseline: the bar of a fraction runs through the middle of the figures beside it.
    const auto add_part = [&](const Fraction::Part& part) {
        const Blob& b = part.ink;
        add(b.left, b.right, b.top, b.bottom, part.baseline - formula.letter / 2);
    };
    // "=" would touch a minus.
    const auto add_room = [&] { parts.emplace_back(2 * whole.height, formula.letter / 4, CV_8U, paper); };
    std::vector<Fraction> fractions = formula.fractions;
    std::ranges::sort(fractions, {}, [](const Fraction& fraction) { return fraction.bar.left; });
    int x = whole.x, line = whole.y + whole.height / 2;
    for (const auto& [above, bar, below] : fractions) {
        if (bar.left < x) continue;  // within another
        const Blob all = united(united(above.ink, bar), below.ink);
        line = bar.top;
        add(x, all.left, whole.y, whole.y + whole.height, line);
        add_room();
        add_part(above);
        const int high = 6 * formula.letter / 5, wide = 4 * high / 5;
        parts.emplace_back(2 * whole.height, wide, CV_8U, paper);
        cv::line(parts.back(), {wide / 5, whole.height + high / 2}, {4 * wide / 5, whole.height - high / 2},
                 {}, high / 10 + 1);
        add_part(below);
        add_room();
        x = all.right;
    }
    add(x, whole.x + whole.width, whole.y, whole.y + whole.height, line);
    parts.push_back(parts.front());
    cv::Mat row;
    cv::hconcat(parts, row);
    take_off_root_bars(row, 8 * formula.letter / 5, paper);
    GrayImage result = GrayImage::create_unset(row.cols, row.rows).value();
    row.copyTo(preprocess::mat_view(result));
    return result;
}

}  // namespace lumora::recognition
