#pragma once

#include <string_view>

#include "store/records.h"

namespace lumora {

// Makes the word records of a line fit `text`, which is to become the line's text. The new
// text may differ from the old in its blanks and in characters replaced one for one; joined
// words get one record, parted words share their box. Where that is not clear, the records
// stay and the line is flagged "word_spans_stale".
void move_word_records(Line& line, std::string_view text);

}  // namespace lumora
