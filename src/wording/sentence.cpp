#include "wording/sentence.h"

#include "base/phrases.h"
#include "base/text.h"

namespace lumora::wording {

bool ends_sentence(std::string_view text) {
    text = trim(text);
    for (const std::string_view closing : {"\"", "”"})
        if (text.ends_with(closing)) text.remove_suffix(closing.size());
    return ends_with_any(text, {".", ":", ";", "!", "?"});
}

bool begins_anew(std::string_view text) {
    for (const std::string_view opening : {"(", "[", "“"})
        if (text.starts_with(opening)) text.remove_prefix(opening.size());
    std::size_t next = 0;
    const char32_t first = text.empty() ? U' ' : next_character(text, next);
    return is_uppercase(first) || is_ascii_digit(first) || text.substr(0, text.find(' ')).contains('@');
}

bool breaks_off(std::string_view text) {
    return ends_with_any(
        text, {",", " và", " hoặc", " của", " tại", " theo", " về", " để", " là", " trong", " có", " đề"});
}

bool is_labelled_entry(std::string_view text) {
    constexpr std::size_t most_words = 5;
    const std::size_t colon = text.find(": ");
    return begins_anew(text) && colon != std::string_view::npos &&
           count_words(text.substr(0, colon)) <= most_words;
}

}  // namespace lumora::wording
