#pragma once

#include <string>
#include <vector>

#include "ocr/reading/line_reader.h"
#include "ocr/rows/page_rows.h"

namespace lumora::ocr {

// A word and where it stands in its row.
struct Word {
    std::string text;
    int left = 0, right = 0;
    float confidence = 1;
    float again = 0;  // how sure a second look at a doubtful word is of the same text
    bool by_hand = false;
};

// What the model is shown of a row.
[[nodiscard]] PixelRect crop_of(const Page& page, const Row& row);

// The words of a row that is nothing but text: without leaders, boxes to tick and note marks.
[[nodiscard]] Result<std::vector<Word>> read_words(const LineReader& reader, const Page& page,
                                                   const Row& row);

}  // namespace lumora::ocr
