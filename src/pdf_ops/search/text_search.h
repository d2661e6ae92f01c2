#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "store/page_slots.h"
#include "store/records.h"

// Searching the text of PDF pages. Upper and lower case, composed and decomposed letters match.
namespace lumora::pdf_ops {

// Both the text and the query go through this.
[[nodiscard]] std::string normalize_search_text(std::string_view text);

// A page ready to be searched, word by word.
struct PageSearchText {
    struct Piece {
        std::size_t end = 0;  // behind its last byte in `text`
        SourceRect bounds;
        bool operator==(const Piece&) const = default;
    };
    std::string text;  // all pieces, with a space between them
    std::vector<Piece> pieces;
};
[[nodiscard]] PageSearchText build_page_search_text(std::span<const PdfTextSpan> words);

struct PageSearchHit {
    SourceRect rect;  // around all pieces that the words lie in
    std::size_t page_index = 0;
    bool operator==(const PageSearchHit&) const = default;
};

// Appends the places of a normalised query, also where they overlap. True when there are more than
// fit: `hits`, those of earlier pages included, never grows beyond `limit`.
[[nodiscard]] bool find_text_matches_in_page(const PageSearchText& page, std::size_t page_index,
                                             std::string_view query, std::vector<PageSearchHit>& hits,
                                             std::size_t limit);

}  // namespace lumora::pdf_ops
