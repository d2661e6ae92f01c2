#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace lumora::wording {

// What the tests of wording ask of a text, found out once.
struct TextFacts {
    std::string_view text;  // trimmed
    std::string folded;     // `text` as phrases are compared, see folding.h
    std::uint32_t characters = 0;
    std::uint32_t words = 0;
    bool has_lower = false;       // some lower-case letter
    bool all_capitals = false;    // at least four letters, none of them lower-case
    bool begins_lower = false;    // the first character is a lower-case letter
    bool begins_capital = false;  // the first character is a capital
    bool indented = false;        // white space stands before it
};

[[nodiscard]] TextFacts make_text_facts(std::string_view text);

}  // namespace lumora::wording
