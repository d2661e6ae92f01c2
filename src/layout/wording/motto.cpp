/*
 * Looks for the motto in an upper-case copy and translates the place found back to the original
 * text, because letters can change their length in bytes on the way.
 */
#include "layout/wording/motto.h"

#include <string>

#include "base/text.h"

namespace lumora::layout {
namespace {

// The position in `text` of what stands at `upper_position` once the text is in upper case.
std::size_t position_before_upper_case(std::string_view text, std::size_t upper_position) {
    // Adds up the upper-case lengths character by character. If a letter of 2 bytes turns into 3,
    // position 4 in upper case is byte 3 of the text.
    std::size_t position = 0;
    for (std::size_t upper = 0; upper < upper_position && position < text.size();) {
        const std::size_t start = position;
        (void)next_character(text, position);
        upper += to_upper(text.substr(start, position - start)).size();
    }
    return position;
}

}  // namespace

std::optional<std::size_t> find_motto_after_text(std::string_view text) {
    const std::string upper = to_upper(text);
    std::size_t found = upper.find("CỘNG HÒA");
    if (found == std::string::npos) found = upper.find("CỘNG HOA");
    if (found == std::string::npos || found == 0) return std::nullopt;
    // Trimming lets the word count whatever blanks follow it.
    if (trim(std::string_view(upper).substr(0, found)).ends_with("NƯỚC")) return std::nullopt;
    return position_before_upper_case(text, found);
}

}  // namespace lumora::layout
