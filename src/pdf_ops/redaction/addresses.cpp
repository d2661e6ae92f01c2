/*
 * Judges whether a piece of text is an address, a province, an office or a name, and finds where
 * an address in a form ends. The small predicates combine the shared patterns with counts of
 * words, letters and digits. find_field_address_end builds on them: it first tries the end that
 * find_address_end proposes, and otherwise cuts the range at brackets and at words that follow
 * addresses. Offsets are bytes of the whole text.
 */
#include "pdf_ops/redaction/addresses.h"

#include <algorithm>

#include "base/text.h"
#include "pdf_ops/redaction/homes.h"
#include "pdf_ops/redaction/things.h"

namespace lumora::pdf_ops {
namespace {

std::string_view part(std::string_view text, TextRange range) {
    return text.substr(range.start, range.end - range.start);
}

// `found` must be a view into `text` itself, not a copy, since the offset is the distance between
// their pointers.
std::size_t place_of(std::string_view text, std::string_view found) {
    return static_cast<std::size_t>(found.data() - text.data());
}

std::string_view until(std::string_view text, const Pattern& stop) {
    const auto found = stop.find(text);
    return found ? text.substr(0, place_of(text, found->front())) : text;
}

// Looks at the first match alone: it has to start at the very first byte, so a leading space may
// already prevent it.
bool begins_with(const Pattern& pattern, std::string_view text) {
    const auto found = pattern.find(text);
    return found && found->front().data() == text.data();
}

}  // namespace

bool is_made_of_names(std::string_view text) {
    const auto words = split_words(text);
    const auto names = std::ranges::count_if(words, [](std::string_view word) {
        std::size_t at = 0;
        const char32_t first = next_character(word, at);
        return is_uppercase(first) || is_ascii_digit(first);
    });
    // Doubling avoids the rounding of a division: two names among three words give 4 >= 3, one
    // among three gives 2 < 3. Text without words passes, as 0 >= 0.
    return 2 * static_cast<std::size_t>(names) >= words.size();
}

bool names_something(std::string_view text) {
    // A lone word for a kind of place names nothing yet, even when capitalized, so this must come
    // before the test for capitals.
    if (count_words(text) == 1 && count_digits(text) == 0 && patterns().place.matches(text)) return false;
    return to_lower(text) != text || count_digits(text) > 0 ||
           (count_words(text) > 1 && patterns().place.matches(text));
}

bool names_office(std::string_view text) {
    return patterns().authority.matches(text);
}

bool is_province(std::string_view text) {
    return patterns().province.matches(without_marks(trim(text)));
}

bool ends_in_province(std::string_view text) {
    // Cuts through the first separator again and again until the last part is left: "12 Lý Thường
    // Kiệt, Hà Nội" leaves " Hà Nội", which is_province trims. The loop relies on a separator
    // being at least one byte long.
    while (const auto sign = patterns().separator.find(text))
        text = text.substr(place_of(text, sign->front()) + sign->front().size());
    return is_province(text);
}

bool looks_like_address(std::string_view text) {
    constexpr std::size_t fewest_letters = 4;  // else "15,25"
    if (text.contains(':') || patterns().firm.matches(text) || count_letters(text) < fewest_letters)
        return false;
    return patterns().place.matches(text) || !find_homes(text, {0, text.size()}, 1).empty();
}

namespace {

bool begins_small(std::string_view text) {
    text = trim(text);
    std::size_t at = 0;
    return !text.empty() && is_lowercase(next_character(text, at));
}

// "quê Đà Nẵng, sinh viên Trường Cao đẳng Y", "xã Láng Hạ, có mặt": the address ends at the comma.
bool is_complete(std::string_view address, std::string_view rest) {
    return begins_small(rest) && !begins_with(patterns().place, trim(rest)) &&
           (ends_in_province(address) || begins_with(patterns().end_of_address, rest));
}

// "(có mặt).": tells of the person, and nothing of the address follows.
bool is_remark(std::string_view brackets) {
    // Without a closing bracket the remark runs to the end. For "(có mặt)." the remark is "có
    // mặt", and what is left, ").", holds no letter or digit.
    const std::size_t end = std::min(brackets.find(')'), brackets.size());
    const std::string_view remark = brackets.substr(1, end - 1);
    return begins_small(remark) && !patterns().place.matches(remark) &&
           count_letters_and_digits(brackets.substr(end)) == 0;
}

}  // namespace

std::size_t find_field_address_end(std::string_view text, TextRange range) {
    const std::size_t end = find_address_end(text, range);
    // Skips the commas after the proposed end, so that the rest is judged by its first word. If
    // nothing but commas follows, the rest is empty, and is_complete then says no.
    const std::size_t next = std::min(text.find_first_not_of(',', end), range.end);
    if (is_complete(part(text, {range.start, end}), part(text, {next, range.end}))) return end;
    int brackets = 0;
    for (std::size_t at = range.start; at < range.end; ++at) {
        brackets += (text[at] == '(') - (text[at] == ')');
        // The count drops below zero at a bracket that was opened before the range, as in "(địa
        // chỉ: ...)", and the address stops there. Moving range.end to the current place also ends
        // the loop.
        if (brackets < 0 || (text[at] == '(' && is_remark(part(text, {at, range.end})))) range.end = at;
    }
    return range.start + until(part(text, range), patterns().after_address).size();
}

}  // namespace lumora::pdf_ops
