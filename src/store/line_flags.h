#pragma once

#include <string_view>

#include "store/records.h"

// The marks that a line carries in its `flags`, and what they say about it. The evidence
// behind the prefixes is read and written in words/word_records.h.
namespace lumora {

// A line whose weakest word lies below this is shown for review.
inline constexpr float review_threshold = 0.9f;

namespace flag {
inline constexpr std::string_view bold = "bold";
inline constexpr std::string_view italic = "italic";
inline constexpr std::string_view sans = "sans";              // set in a type without serifs
inline constexpr std::string_view typewriter = "typewriter";  // all letters are of one width
inline constexpr std::string_view stamp = "stamp";  // read in a stamp: to be found, but no text of the page
inline constexpr std::string_view low_confidence = "low_confidence";
inline constexpr std::string_view confidence_unavailable = "confidence_unavailable";
inline constexpr std::string_view confidence_partial = "confidence_partial";
inline constexpr std::string_view word_spans_stale = "word_spans_stale";
inline constexpr std::string_view ocr_region_changed = "ocr_region_changed";
inline constexpr std::string_view ocr_reread_kept_previous = "ocr_reread_kept_previous";
inline constexpr std::string_view reread_prefix = "ocr-reread-v1:";
}  // namespace flag

[[nodiscard]] bool has_flag(const Line& line, std::string_view name);
void add_flag(Line& line, std::string_view name);  // once
void remove_flag(Line& line, std::string_view name);

// Whether a person should look at the line.
[[nodiscard]] bool line_needs_review(const Line& line, float threshold);

// Whether a person has changed or confirmed any text or table of the page.
[[nodiscard]] bool has_corrections(const Page& page);

}  // namespace lumora
