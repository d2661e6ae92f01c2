#include "words/seal_text.h"

#include <algorithm>
#include <string>

#include "base/text.h"

namespace lumora {
namespace {

// Without the signs that the ring's ornaments are read as.
std::string letters_only(std::string_view upper) {
    std::string result;
    for (std::size_t i = 0; i < upper.size();) {
        const char32_t c = next_character(upper, i);
        if (std::u32string_view(U" -./:\\\u2014").find(c) == std::u32string_view::npos)
            append_utf8(result, c);
    }
    return result;
}

}  // namespace

bool is_seal_stamp_garble(std::string_view text, float x, float y, float page_width, float page_height) {
    const std::string_view trimmed = trim(text);
    if (trimmed.empty()) return true;
    const std::string upper = to_upper(trimmed);
    const std::string letters = letters_only(upper);

    for (const std::string_view piece : {"MSCN", "MSDN", "PASCN", "18CTC", "AN1TPHO"})
        if (letters.find(piece) != std::string::npos) return true;

    const bool lower_right = x > 0.45f * page_width && y > 0.45f * page_height;
    if (!lower_right) return false;
    for (const std::string_view piece : {"ING TY", "IPHAT", "N CAN", "OA -T. 6", "OA -T.", "HA TIEN 1S"})
        if (upper == piece || letters == without_spaces(piece)) return true;

    if (trimmed.size() >= 5 || std::ranges::all_of(trimmed, is_ascii_digit)) return false;
    return upper != "LƯU" && upper != "KÝ";
}

}  // namespace lumora
