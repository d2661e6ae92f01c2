#include "pdf_ops/pages/text_agreement.h"

#include <algorithm>
#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/numbers.h"
#include "base/text.h"
#include "words/pattern.h"

namespace lumora::pdf_ops {
namespace {

// Fonts that tell wrong letters give signs within words, "H• v• t‘n", letters that Vietnamese lacks, "Hoï
// vaø", and consonants alone, "Nguy n".
bool are_words_sound(std::span<const OcrDetectionLine> text) {
    static const Pattern sign{
        R"([^À-ÃÈ-ÊÌÍÒ-ÕÙÚÝà-ãè-êìíò-õùúýĂăĐđĨĩŨũƠơƯưẠ-ỹ\p{Nd}\s!-~–—…“”‘’•·●○□☐☑√×÷°²³µ±≤≥§©®™₫€]|\p{L}[^\p{L}\p{Nd}\s.,:;/()'’"”&_@+–-]+\p{L})"};
    static const Pattern syllable{
        R"(^(?:ngh?|gh|gi|kh|nh|ph|th|tr|ch|qu|[bcdghklmnprstvx])?[aeiouy]{1,3}(?:ch|ng|nh|[cmnpt])?$)"};
    constexpr std::size_t least_words = 20, most_unknown = 10;  // percent
    std::size_t words = 0, unknown = 0;
    for (const OcrDetectionLine& line : text) {
        if (sign.matches(line.text)) return false;
        for (const std::string_view word : split_words(line.text)) {
            const std::string folded = without_marks(word);
            const bool has_letters_only =
                std::ranges::all_of(folded, [](char c) { return c >= 'a' && c <= 'z'; });
            if (!has_letters_only || to_upper(word) == word) continue;  // an abbreviation may be anything
            ++words;
            unknown += !syllable.matches(folded);
        }
    }
    return words >= least_words && 100 * unknown <= most_unknown * words;
}

// Letters that a word lacks stand elsewhere in the text, though on the page between its parts.
bool are_words_apart(std::span<const OcrDetectionLine> text) {
    std::vector<Box> words;
    for (const OcrDetectionLine& line : text)
        for (const PdfTextSpan& word : line.words) {
            const auto& [x0, y0, x1, y1] = word.bounds_norm;
            words.push_back({x0, y0, x1, y1});
        }
    std::ranges::sort(words, TotalOrder{}, &Box::x0);
    for (std::size_t i = 0; i < words.size(); ++i)
        for (std::size_t k = i + 1; k < words.size() && words[k].x0 < words[i].x1 + 0.002f; ++k)
            if (2 * shared_length(words[i].y0, words[i].y1, words[k].y0, words[k].y1) >
                std::min(words[i].height(), words[k].height()))
                return false;
    return true;
}

class Ink {
  public:
    explicit Ink(const RgbImage& picture)
        : width_(picture.width()), height_(picture.height()), dark_(std::size_t{width_} * height_) {
        constexpr int lightest = 200;
        for (std::uint32_t y = 0; y < height_; ++y) {
            const auto row = picture.row(y);
            for (std::uint32_t x = 0; x < width_; ++x)
                dark_[at(x, y)] = gray_level(row[3 * x], row[3 * x + 1], row[3 * x + 2]) < lightest;
        }
    }

    void erase(const Box& share) {
        const float margin = 0.4f * share.height() * static_cast<float>(height_);  // for marks on letters
        const auto from = [&](float value, std::uint32_t size) {
            return to_integer<std::uint32_t>(std::max(value * static_cast<float>(size) - margin, 0.0f));
        };
        const auto to = [&](float value, std::uint32_t size) {
            return std::min(to_integer<std::uint32_t>(value * static_cast<float>(size) + margin), size);
        };
        for (std::uint32_t y = from(share.y0, height_); y < to(share.y1, height_); ++y)
            for (std::uint32_t x = from(share.x0, width_); x < to(share.x1, width_); ++x) dark_[at(x, y)] = 0;
    }

    // Rules and filled fields: no letter has so long a line.
    void erase_rules() {
        constexpr std::uint32_t least = 24;
        std::vector<std::uint8_t> left = dark_;
        const auto erase_runs = [&](std::uint32_t lines, std::uint32_t length, const auto& place) {
            for (std::uint32_t line = 0; line < lines; ++line)
                for (std::uint32_t i = 0, run = 0; i <= length; ++i) {
                    if (i < length && dark_[place(line, i)]) {
                        ++run;
                        continue;
                    }
                    if (run >= least)
                        for (std::uint32_t k = i - run; k < i; ++k) left[place(line, k)] = 0;
                    run = 0;
                }
        };
        erase_runs(height_, width_, [&](std::uint32_t y, std::uint32_t x) { return at(x, y); });
        erase_runs(width_, height_, [&](std::uint32_t x, std::uint32_t y) { return at(x, y); });
        dark_ = std::move(left);
    }

    [[nodiscard]] bool has_letters() const {
        constexpr std::uint32_t side = 8, least = 8;  // pixels
        std::vector<std::uint32_t> counts(std::size_t{width_ / side + 1} * (height_ / side + 1));
        for (std::uint32_t y = 0; y < height_; ++y)
            for (std::uint32_t x = 0; x < width_; ++x)
                counts[std::size_t{y / side} * (width_ / side + 1) + x / side] += dark_[at(x, y)];
        return std::ranges::max(counts) >= least;
    }

  private:
    [[nodiscard]] std::size_t at(std::uint32_t x, std::uint32_t y) const {
        return std::size_t{y} * width_ + x;
    }

    std::uint32_t width_, height_;
    std::vector<std::uint8_t> dark_;
};

}  // namespace

bool text_says_all(std::span<const OcrDetectionLine> text, const RgbImage& picture) {
    if (picture.empty() || !are_words_sound(text) || !are_words_apart(text)) return false;
    Ink ink(picture);
    ink.erase_rules();
    for (const OcrDetectionLine& line : text)
        for (const PdfTextSpan& word : line.words) {
            const auto& [x0, y0, x1, y1] = word.bounds_norm;
            ink.erase({x0, y0, x1, y1});
        }
    return !ink.has_letters();
}

bool is_misread(std::span<const OcrDetectionLine> text, std::span<const OcrDetectionLine> reading) {
    constexpr std::size_t least_letters = 3, least_words = 20, share = 3;
    std::set<std::string> read;
    std::size_t words = 0, same = 0;
    const auto for_each_word = [](std::span<const OcrDetectionLine> lines, const auto& take) {
        for (const OcrDetectionLine& line : lines)
            for (const std::string_view word : split_words(line.text))
                if (count_letters(word) >= least_letters) take(to_lower(word));
    };
    for_each_word(reading, [&](std::string word) { read.insert(std::move(word)); });
    for_each_word(text, [&](const std::string& word) { ++words, same += read.contains(word); });
    return words >= least_words && share * same < words && !are_words_sound(text);
}

bool holds_glyph_numbers(std::span<const OcrDetectionLine> text) {
    constexpr char first_sign = ' ';
    std::ptrdiff_t all = 0, numbers = 0;
    for (const OcrDetectionLine& line : text) {
        all += std::ssize(line.text);
        numbers += std::ranges::count_if(line.text, [](char c) { return c >= 0 && c < first_sign; });
    }
    constexpr std::ptrdiff_t share = 20;  // no text has one such character in as many
    return share * numbers > all;
}

}  // namespace lumora::pdf_ops
