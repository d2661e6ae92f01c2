#include "ocr/signing_rows.h"

#include <algorithm>
#include <numeric>
#include <string>
#include <utility>

#include "base/text.h"
#include "ocr/row_text.h"
#include "ocr/word_usage.h"
#include "wording/folding.h"
#include "wording/signing_lines.h"

namespace lumora::ocr {
namespace {

constexpr float sure_letter = 0.98f;

// Logarithms of chances, the first three for each letter. Rows that hold something else stay below -3.
constexpr double least_likely = -2.2;
constexpr double surely_meant = -1;
constexpr double most_lost = 1;   // against the row as it was read
constexpr double clear_lead = 3;  // over the next likely line

constexpr float settled = 0.992f;   // confidence of the letters of a line that is surely meant
constexpr float to_review = 0.95f;  // and of another

struct SigningLine {
    std::u32string text;
    std::u32string bare;  // what worn ink still tells: small letters without marks
};

std::u32string bare(std::string_view text) {
    return to_utf32(without_marks(to_lower(text)));
}

const std::vector<SigningLine>& signing_lines() {
    static const std::vector<SigningLine> all = [] {
        std::vector<SigningLine> lines;
        for (const std::string& line : wording::signing_lines())
            lines.push_back({to_utf32(line), bare(line)});
        return lines;
    }();
    return all;
}

// How many letters must be changed, put in or taken out to make one text the other.
std::size_t count_edits(std::u32string_view one, std::u32string_view other) {
    std::vector<std::size_t> edits(other.size() + 1);
    std::iota(edits.begin(), edits.end(), std::size_t{0});
    for (std::size_t i = 0; i < one.size(); ++i) {
        std::size_t changed = std::exchange(edits[0], i + 1);
        for (std::size_t k = 0; k < other.size(); ++k) {
            changed += one[i] != other[k];
            const std::size_t least = std::min({edits[k + 1] + 1, edits[k] + 1, changed});
            changed = std::exchange(edits[k + 1], least);
        }
    }
    return edits.back();
}

std::vector<std::u32string> find_similar_lines(const std::string& text) {
    const std::u32string own = bare(text);
    std::vector<std::u32string> similar;
    for (const SigningLine& line : signing_lines())
        if (2 * count_edits(own, line.bare) <= line.bare.size()) similar.push_back(line.text);
    return similar;
}

std::vector<std::string> words_of(const std::string& text) {
    std::u32string letters = to_utf32(text);
    std::ranges::replace_if(
        letters, [](char32_t c) { return !is_alphabetic(c); }, U' ');
    const std::string spelt = wording::usual_spelling(to_utf8(letters));
    const auto words = split_words(spelt);
    return {words.begin(), words.end()};
}

// "Kế toán viên" is no "Kiểm toán viên": words that offices write side by side are meant as they stand.
bool makes_other_sense(const std::string& text, const std::string& line) {
    const std::vector<std::string> words = words_of(text), expected = words_of(line);
    const auto is_other = [&](const std::string& word) { return std::ranges::count(expected, word) == 0; };
    for (std::size_t i = 1; i < words.size(); ++i)
        if ((is_other(words[i - 1]) || is_other(words[i])) &&
            WordUsage::shared().knows(words[i - 1], words[i]))
            return true;
    return false;
}

std::string text_of(const std::vector<Letter>& letters) {
    std::string text;
    for (const Letter& letter : letters) append_utf8(text, letter.character);
    return text;
}

}  // namespace

Result<> settle_signing_row(std::vector<Letter>& letters, const LineReader& reader, const Page& page,
                            const Row& row) {
    if (std::ranges::all_of(letters, [](const Letter& l) { return l.confidence > sure_letter; })) return {};
    const std::string read = text_of(letters);
    std::vector<std::u32string> texts = find_similar_lines(read);
    if (texts.empty()) return {};
    texts.push_back(to_utf32(read));
    std::vector<Fit> fits = TRY(reader.fit(page.grey, crop_of(page, row), page.paper, texts));
    const double as_read = fits.back().likelihood;
    fits.pop_back();
    Fit& best = *std::ranges::max_element(fits, {}, &Fit::likelihood);
    const std::string line = text_of(best.letters);
    const auto is_rival = [&](const Fit& other) {
        return other.likelihood > best.likelihood - clear_lead &&
               to_lower(text_of(other.letters)) != to_lower(line);
    };
    const auto length = static_cast<double>(best.letters.size());
    if (best.likelihood < least_likely * length || best.likelihood < as_read - most_lost * length ||
        std::ranges::any_of(fits, is_rival) || makes_other_sense(read, line))
        return {};
    const float confidence = best.likelihood > surely_meant * length ? settled : to_review;
    for (Letter& letter : best.letters) letter.confidence = confidence;
    letters = std::move(best.letters);
    return {};
}

}  // namespace lumora::ocr
