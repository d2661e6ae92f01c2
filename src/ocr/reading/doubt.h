#pragma once

#include <string_view>
#include <vector>

#include "ocr/reading/raw_line.h"

namespace lumora::ocr {

// Whether a word can be Vietnamese by its spelling: "ngườị" and "đat" cannot. Words without
// Vietnamese letters may be foreign, and those in capitals short forms: they pass.
[[nodiscard]] bool is_spelt_well(std::string_view word);

// Makes a word no surer than `most`, whatever a second look at it says.
void doubt(RawOcrWord& word, float most);

// Makes words of a line less sure than any that need no review where what was read cannot be meant:
// impossible syllables, "2,419.078.022", "16.307 955", a full stop before a small letter.
void doubt_odd_words(std::vector<RawOcrWord>& words);

}  // namespace lumora::ocr
