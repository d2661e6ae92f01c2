#include "ocr/reading/dirt.h"

#include <algorithm>

#include "base/text.h"

namespace lumora::ocr {
namespace {

constexpr float fair_reading = 0.7f;

// How sure the reader is of a line's surest word. Beside letters dots and other marks count for nothing.
float best_confidence(const RawOcrLine& line) {
    const bool any_letter = has_letter(line.text);
    float best = 0;
    for (const RawOcrWord& word : line.words)
        if (!any_letter || has_letter(word.text)) best = std::max(best, word.confidence);
    return best;
}

// One to be checked is better than none.
bool holds_number(const RawOcrLine& line) {
    return std::ranges::any_of(line.words, [](const RawOcrWord& word) {
        const std::u32string text = to_utf32(word.text);
        const auto digits = std::ranges::count_if(text, is_ascii_digit);
        return digits > 1 && 2 * digits >= std::ssize(text);
    });
}

}  // namespace

bool has_letter(const std::string& text) {
    return std::ranges::any_of(to_utf32(text),
                               [](char32_t c) { return is_alphabetic(c) || is_ascii_digit(c); });
}

bool reads_as_dirt(const RawOcrLine& line, bool among_marks) {
    constexpr float least = 0.3f;
    if (line.words.empty()) return true;
    if (line.begins_with_signs || line.is_covered_print) return false;
    // Any stroke looks like a letter, but "x" is a tick.
    const bool alone = !among_marks && count_letters_and_digits(line.text) < 2 && to_lower(line.text) != "x";
    return best_confidence(line) < (alone ? fair_reading : least) && !holds_number(line);
}

}  // namespace lumora::ocr
