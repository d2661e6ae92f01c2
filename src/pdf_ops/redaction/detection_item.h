#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "store/records.h"

namespace lumora::pdf_ops {

// A word found again in the text of its line. Offsets are bytes.
struct DetectionPart {
    Box bounds;
    std::size_t start = 0;
    std::size_t end = 0;
};

// All boxes here are fractions, 0 to 1, of the picture or page that the text was read from.

// A line of a page's text, ready to be searched for personal data.
struct DetectionItem {
    std::string text;  // in NFC
    std::vector<DetectionPart> parts;
    bool has_lost_words = false;  // `text` does not hold all words: somebody corrected it
    Box bounds;
};

// Words in reading order; those that the text does not hold are left out.
[[nodiscard]] DetectionItem build_detection_item(std::string_view text, const Box& bounds,
                                                 std::span<const PdfTextSpan> words = {});

// Where bytes of a line of text stand in its box, judged by the width of the characters.
[[nodiscard]] Box estimate_place(std::string_view text, const Box& bounds, std::size_t start,
                                 std::size_t end);

// The rectangle that covers bytes of the text, with a margin. Words are covered whole; where their
// places are not known, all between the nearest known words is, and without any words the width of the
// characters decides.
[[nodiscard]] Box map_range_to_rect(const DetectionItem& item, std::size_t start, std::size_t end);

}  // namespace lumora::pdf_ops
