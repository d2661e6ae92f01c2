#include "wording/folding.h"

#include <array>

#include "base/text.h"

namespace lumora::wording {
namespace {

struct Spelling {
    std::string other, usual;  // of the end of a word, in as many bytes
};
using Spellings = std::array<Spelling, 15>;

const Spellings small_letters{{{"oá", "óa"},
                               {"oà", "òa"},
                               {"oả", "ỏa"},
                               {"oã", "õa"},
                               {"oạ", "ọa"},
                               {"oé", "óe"},
                               {"oè", "òe"},
                               {"oẻ", "ỏe"},
                               {"oẽ", "õe"},
                               {"oẹ", "ọe"},
                               {"uý", "úy"},
                               {"uỳ", "ùy"},
                               {"uỷ", "ủy"},
                               {"uỹ", "ũy"},
                               {"uỵ", "ụy"}}};

Spellings in_capitals() {
    Spellings capitals = small_letters;
    for (Spelling& spelling : capitals) spelling = {to_upper(spelling.other), to_upper(spelling.usual)};
    return capitals;
}

std::string with_usual_tones(std::string text, const Spellings& spellings) {
    for (const auto& [other, usual] : spellings)
        for (std::size_t at = 0; (at = text.find(other, at)) != std::string::npos; at += other.size()) {
            std::size_t next = at + other.size();
            const bool ends_word = next == text.size() || !is_alphabetic(next_character(text, next));
            const bool after_q =
                at > 0 && (text[at - 1] == 'q' || text[at - 1] == 'Q');  // "quý" has one spelling
            if (ends_word && !after_q) text.replace(at, usual.size(), usual);
        }
    return text;
}

}  // namespace

std::string usual_spelling(std::string_view text) {
    return with_usual_tones(to_lower(text), small_letters);
}

std::string folded(std::string_view text) {
    static const Spellings capitals = in_capitals();
    return with_usual_tones(to_upper(text), capitals);
}

}  // namespace lumora::wording
