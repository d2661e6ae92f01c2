#include "layout/lines/first_word.h"

#include <algorithm>

#include "base/text.h"

namespace lumora::layout {

float letter_width(const LineView& line) {
    return line.box.width() / static_cast<float>(std::max(line.characters, 1u));
}

bool had_room(const LineEnd& line, std::string_view next, float letter_width) {
    const auto words = split_words(next);
    const std::size_t letters = words.empty() ? 0 : count_characters(words.front());
    return line.text + letter_width * static_cast<float>(letters + 1) < line.room;
}

}  // namespace lumora::layout
