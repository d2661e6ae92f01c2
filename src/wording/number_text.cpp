#include "wording/number_text.h"

#include <algorithm>

#include "base/text.h"

namespace lumora::wording {
namespace {

bool is_date(std::string_view word) {
    int parts = 1;
    int digits = 0;
    for (const char c : word) {
        if (c == '/') {
            if (digits == 0) return false;
            ++parts;
            digits = 0;
        } else if (!is_ascii_digit(c) || ++digits > 4) {
            return false;
        }
    }
    return parts == 3 && digits > 0;
}

}  // namespace

bool is_grouped_number(std::string_view word) {
    while (word.starts_with('(')) word.remove_prefix(1);
    while (word.ends_with(')')) word.remove_suffix(1);
    return word.size() >= 5 && word.find_first_not_of("0123456789.,") == std::string_view::npos &&
           word.find_first_of(".,") != std::string_view::npos &&
           word.find_first_of("0123456789") != std::string_view::npos;
}

bool has_date_token(std::string_view text) {
    return std::ranges::any_of(split_words(text), is_date);
}

bool is_duration(std::string_view text) {
    return (text.ends_with(" năm") || text.ends_with(" tháng") || text.ends_with(" ngày")) &&
           std::ranges::any_of(text, is_ascii_digit);
}

}  // namespace lumora::wording
