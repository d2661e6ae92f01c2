/*
 * Links the text of a line to places on the page, so that a range of bytes can be turned into a
 * rectangle to cover. build_detection_item looks up each word in the line and keeps its box and
 * offsets. map_range_to_rect unites the boxes of the words that a range touches, and falls back on
 * estimates from character widths where the words leave a gap. When in doubt, it covers more.
 */
#include "pdf_ops/redaction/detection_item.h"

#include <algorithm>
#include <optional>

#include "base/text.h"

namespace lumora::pdf_ops {
namespace {

constexpr float margin_x = 0.005f;
constexpr float margin_y = 0.006f;

float between(float value, float low, float high) {
    // The order of the arguments matters: a value that is not a number fails the comparison and
    // comes out as `low`.
    return std::min(high, std::max(low, value));
}

// How wide a character is, next to others.
float weight(char32_t c) {
    // The test for 128 comes before the cast, which could otherwise turn a larger code into one of
    // these signs.
    if (is_white_space(c) || (c < 128 && std::string_view("(),-./:").contains(static_cast<char>(c))))
        return 0.55f;
    if (is_ascii_digit(c)) return 1.05f;
    return is_uppercase(c) ? 1.22f : 0.9f;
}

Box estimate_by_width(const DetectionItem& item, std::size_t start, std::size_t end) {
    const Box place = estimate_place(item.text, item.bounds, start, end);
    const float x0 = between(place.x0 - margin_x, 0, 0.99f);
    // The right end is kept at least one margin beyond the left one, so the box has a width even
    // at the edge of the page.
    return {x0, between(place.y0 - margin_y, 0, 0.99f),
            std::min(1.0f, std::max(x0 + margin_x, place.x1 + margin_x)),
            between(place.y1 + margin_y, 0.01f, 1)};
}

Box between_known_words(const DetectionItem& item, std::size_t start, std::size_t end) {
    Box place = item.bounds;
    // Starts from the whole line and moves both sides inward to the nearest words outside the
    // range. In "A B C" with only A and C known, B gets the space from the end of A to the start
    // of C.
    for (const DetectionPart& part : item.parts) {
        if (part.end <= start) place.x0 = std::max(place.x0, part.bounds.x1);
        if (part.start >= end) place.x1 = std::min(place.x1, part.bounds.x0);
    }
    return united(place, estimate_by_width(item, start, end));
}

}  // namespace

Box estimate_place(std::string_view text, const Box& bounds, std::size_t start, std::size_t end) {
    float before_start = 0, before_end = 0, total = 0;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t begin = at;
        // For bytes 3 to 5 of "ab 12" the widths are 0.9, 0.9, 0.55, 1.05 and 1.05: 2.35 of 4.45
        // stand before the range, so it begins at about 53% of the box and ends at its right side.
        const float width = weight(next_character(text, at));
        if (begin < start) before_start += width;
        if (begin < end) before_end += width;
        total += width;
    }
    // Empty text would otherwise lead to a division by zero.
    total = std::max(total, 1.0f);
    const float width = std::max(bounds.x1 - bounds.x0, 0.002f);
    return {bounds.x0 + width * before_start / total, bounds.y0, bounds.x0 + width * before_end / total,
            bounds.y1};
}

DetectionItem build_detection_item(std::string_view text, const Box& bounds,
                                   std::span<const PdfTextSpan> words) {
    DetectionItem item{.text = to_nfc(text), .bounds = bounds};
    std::size_t cursor = 0;
    for (const PdfTextSpan& word : words) {
        // The line is in NFC, so the word must be composed as well, or the same letters could
        // differ in their bytes.
        const std::string composed = to_nfc(word.text);
        const std::string_view wanted = trim(composed);
        // Searching from the end of the last match gives repeated words their own places: in "An
        // An" they start at 0 and 3. A word that isn't found leaves the cursor where it was, so
        // later ones can still match.
        const std::size_t start = wanted.empty() ? std::string::npos : item.text.find(wanted, cursor);
        if (start == std::string::npos) {
            item.has_lost_words = item.has_lost_words || !wanted.empty();
            continue;
        }
        cursor = start + wanted.size();
        const auto& [x0, y0, x1, y1] = word.bounds_norm;
        item.parts.push_back({{x0, y0, x1, y1}, start, cursor});
    }
    return item;
}

Box map_range_to_rect(const DetectionItem& item, std::size_t start, std::size_t end) {
    start = std::min(start, item.text.size());
    end = std::min(std::max(start, end), item.text.size());
    std::optional<Box> words;
    std::size_t known = start;  // every character before it is white or lies in a word
    const auto is_white = [&](std::size_t from, std::size_t to) {
        return from >= to || is_blank(std::string_view(item.text).substr(from, to - from));
    };
    bool complete = true;
    for (const DetectionPart& part : item.parts) {
        // Offsets are half-open, so a word that merely ends where the range starts is not touched.
        if (part.start >= end || part.end <= start) continue;
        words = words ? united(*words, part.bounds) : part.bounds;
        complete = complete && is_white(known, part.start);
        known = part.end;
    }
    // If only "Lan" of "Lan 0123" has a box, the digits after it are not white, so the range
    // counts as not fully known and the estimate is added to the word's box.
    const bool is_known = words && complete && is_white(known, end);
    const Box estimate = item.has_lost_words && !is_known ? between_known_words(item, start, end)
                                                          : estimate_by_width(item, start, end);
    if (!words || !(words->x0 < words->x1 && words->y0 < words->y1)) return estimate;
    const Box covered{between(words->x0 - margin_x, 0, 0.99f), between(words->y0 - margin_y, 0, 0.99f),
                      between(words->x1 + margin_x, 0.01f, 1), between(words->y1 + margin_y, 0.01f, 1)};
    // A word that was not found in the text must not stay readable.
    return is_known ? covered : united(covered, estimate);
}

}  // namespace lumora::pdf_ops
