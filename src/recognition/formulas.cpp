#include "recognition/formulas.h"

#include <algorithm>
#include <functional>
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

// Takes the bars off what stands below roots, with which the row passes for a frame, and parts it from the
// rest.
void open_roots(cv::Mat& row, std::vector<FormulaRow::Part>& parts, int letter, const cv::Scalar& paper) {
    GrayImage copy = GrayImage::create_unset(row.cols, row.rows).value();
    row.copyTo(preprocess::mat_view(copy));
    const double contrast = preprocess::text_contrast(copy) / 2;
    const GrayImage ink = preprocess::find_ink(copy, contrast);
    cv::Mat bars = preprocess::mat_view(ink);
    cv::morphologyEx(bars, bars, cv::MORPH_OPEN, cv::Mat::ones(1, 8 * letter / 5, CV_8U));
    std::vector<Blob> found = preprocess::find_blobs(ink);
    cv::dilate(bars, bars, cv::Mat::ones(3, 3, CV_8U));
    row.setTo(paper, bars);
    row.copyTo(preprocess::mat_view(copy));
    const std::vector<Blob> pieces = preprocess::find_blobs(preprocess::find_ink(copy, contrast));
    std::ranges::sort(found, std::greater(), &Blob::left);
    for (const Blob& bar : found) {
        const auto sign = std::ranges::find_if(pieces, [&](const Blob& piece) {  // none at a vector's arrow
            return 3 * std::abs(piece.right - bar.left) < letter &&
                   3 * std::abs(piece.top - bar.top) < letter && piece.bottom > bar.top + letter;
        });
        if (sign == pieces.end() || sign->right >= bar.right) continue;
        const int left = sign->right, right = bar.right, before = letter / 4, behind = letter / 2;
        cv::Mat wider(row.rows, row.cols + before + behind, CV_8U, paper);
        const auto move = [&](int from, int to, int by) {
            row.colRange(from, to).copyTo(wider.colRange(from + by, to + by));
        };
        move(0, left, 0), move(left, right, before), move(right, row.cols, before + behind);
        row = wider;
        const auto moved = [&](int x) { return x + (x > left ? before : 0) + (x > right ? behind : 0); };
        for (FormulaRow::Part& part : parts) part = {moved(part.left), moved(part.right)};
        parts.push_back({left + before, right + before});
    }
}

struct PlacedLetter {
    char32_t character = 0;
    float x = 0;
    std::size_t word = 0;
};

bool is_sum(std::span<const PlacedLetter> part) {
    int depth = 0;
    for (const PlacedLetter& letter : part) {
        depth += (letter.character == U'(') - (letter.character == U')');
        if (depth == 0 && &letter != part.data() && std::u32string_view(U"+-–±/").contains(letter.character))
            return true;
    }
    return false;
}

// "4 ac" and "x₁ x₂". What is no other name in the formula can be a unit: "5 cm".
bool are_factors(char32_t figure, char32_t name, std::u32string_view formula) {
    constexpr std::u32string_view figures = U"0123456789₀₁₂₃₄₅₆₇₈₉⁰¹²³⁴⁵⁶⁷⁸⁹";
    return figures.contains(figure) && is_alphabetic(name) && std::ranges::count(formula, name) > 1;
}

}  // namespace

void set_brackets(Line& line, std::vector<FormulaRow::Part> parts) {
    const auto text_of_words = [&] {
        std::vector<std::string_view> texts;
        for (const WordRecord& word : line.words) texts.push_back(word.span->text);
        return join(texts, " ");
    };
    const auto is_placed = [](const WordRecord& word) { return word.span.has_value(); };
    if (!std::ranges::all_of(line.words, is_placed) || text_of_words() != line.text) return;
    std::vector<PlacedLetter> letters;
    for (std::size_t i = 0; i < line.words.size(); ++i) {
        const Box box = line.words[i].span->box();
        const std::u32string word = to_utf32(line.words[i].span->text);
        const float width = box.width() / static_cast<float>(word.size());
        for (float x = box.x0 + width / 2; const char32_t character : word) {
            letters.push_back({character, x, i});
            x += width;
        }
    }
    std::ranges::sort(parts, {}, [](const auto& part) { return part.right - part.left; });
    for (const auto& [left, right] : parts) {
        const auto place_of = [&](int x) {
            return std::ranges::find_if(letters, [&](const PlacedLetter& letter) { return letter.x > x; });
        };
        const auto first = place_of(left), end = place_of(right);
        if (first >= end || !is_sum({first, end})) continue;
        const PlacedLetter opening{U'(', first->x, first->word}, closing{U')', end[-1].x, end[-1].word};
        const auto start = first - letters.begin();
        letters.insert(end, closing);
        letters.insert(letters.begin() + start, opening);
    }
    for (WordRecord& word : line.words) word.span->text.clear();
    for (const PlacedLetter& letter : letters)
        append_utf8(line.words[letter.word].span->text, letter.character);
    line.text = text_of_words();
}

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

FormulaRow lay_in_one_row(const GrayImage& page, const Formula& formula) {
    const cv::Mat print = preprocess::mat_view(page);
    const PixelRect whole = pixels_of(formula.box, page.width(), page.height());
    const std::vector<std::uint8_t> levels(print.ptr(whole.y) + whole.x,
                                           print.ptr(whole.y) + whole.x + whole.width);
    const cv::Scalar paper = percentile(levels, 0.5);
    std::vector<cv::Mat> pieces;
    int width = 0;
    const auto add_room = [&](int wide) {
        pieces.emplace_back(2 * whole.height, wide, CV_8U, paper);
        width += wide;
    };
    const auto add = [&](int left, int right, int top, int bottom, int middle) {
        if (left >= right) return;
        add_room(right - left);
        const int start = whole.height - middle + top;
        print(cv::Range(top, bottom), cv::Range(left, right))
            .copyTo(pieces.back().rowRange(start, start + bottom - top));
    };
    std::vector<FormulaRow::Part> parts;
    // On the row's baseline: the bar of a fraction runs through the middle of the figures beside it.
    const auto add_part = [&](const Fraction::Part& part) {
        const Blob& b = part.ink;
        const int left = width;
        add(b.left, b.right, b.top, b.bottom, part.baseline - formula.letter / 2);
        parts.push_back({left, width});
        add_room(formula.letter / 2);
    };
    add_room(whole.height / 2);
    std::vector<Fraction> fractions = formula.fractions;
    std::ranges::sort(fractions, {}, [](const Fraction& fraction) { return fraction.bar.left; });
    int x = whole.x, line = whole.y + whole.height / 2;
    for (const auto& [above, bar, below] : fractions) {
        if (bar.left < x) continue;  // within another
        const Blob all = united(united(above.ink, bar), below.ink);
        line = bar.top;
        add(x, all.left, whole.y, whole.y + whole.height, line);
        add_room(formula.letter / 4);  // "=" would touch a minus
        add_part(above);
        const int high = 6 * formula.letter / 5, wide = 4 * high / 5;
        add_room(wide);
        cv::line(pieces.back(), {wide / 5, whole.height + high / 2}, {4 * wide / 5, whole.height - high / 2},
                 {}, high / 10 + 1);
        add_room(formula.letter / 2);
        add_part(below);
        x = all.right;
    }
    add(x, whole.x + whole.width, whole.y, whole.y + whole.height, line);
    add_room(whole.height / 2);
    cv::Mat row;
    cv::hconcat(pieces, row);
    open_roots(row, parts, formula.letter, paper);
    GrayImage result = GrayImage::create_unset(row.cols, row.rows).value();
    row.copyTo(preprocess::mat_view(result));
    return {std::move(result), std::move(parts)};
}

}  // namespace lumora::recognition
