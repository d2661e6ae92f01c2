#include "wording/text_facts.h"

#include "base/text.h"
#include "wording/folding.h"

namespace lumora::wording {

TextFacts make_text_facts(std::string_view text) {
    TextFacts facts{.text = trim(text)};
    facts.folded = folded(facts.text);
    facts.indented = !text.starts_with(facts.text);
    std::uint32_t letters = 0, capitals = 0;
    bool in_word = false;
    for (std::size_t i = 0; i < facts.text.size();) {
        const char32_t c = next_character(facts.text, i);
        const bool space = is_white_space(c);
        facts.words += !space && !in_word;
        in_word = !space;
        if (!facts.has_lower && !space) {  // a small letter settles all questions of case
            const bool capital = is_uppercase(c);
            facts.has_lower = !capital && is_lowercase(c);
            letters += is_alphabetic(c);
            capitals += capital;
            if (facts.characters == 0) {
                facts.begins_lower = facts.has_lower;
                facts.begins_capital = capital;
            }
        }
        ++facts.characters;
    }
    facts.all_capitals = letters >= 4 && capitals == letters;
    return facts;
}

}  // namespace lumora::wording
