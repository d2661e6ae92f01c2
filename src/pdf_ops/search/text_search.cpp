#include "pdf_ops/search/text_search.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"

namespace lumora::pdf_ops {

std::string normalize_search_text(std::string_view text) {
    return to_lower(to_nfc(text));
}

PageSearchText build_page_search_text(std::span<const PdfTextSpan> words) {
    PageSearchText page;
    for (const auto& [text, bounds] : words) {
        if (!page.text.empty()) page.text += ' ';
        page.text += normalize_search_text(text);
        page.pieces.push_back({page.text.size(), {bounds[0], bounds[1], bounds[2], bounds[3]}});
    }
    return page;
}

bool find_text_matches_in_page(const PageSearchText& page, std::size_t page_index, std::string_view query,
                               std::vector<PageSearchHit>& hits, std::size_t limit) {
    if (query.empty()) return false;
    for (std::size_t at = 0; (at = page.text.find(query, at)) != std::string::npos;) {
        if (hits.size() >= limit) return true;
        auto piece = std::ranges::upper_bound(page.pieces, at, {}, &PageSearchText::Piece::end);
        const auto last =
            std::ranges::lower_bound(page.pieces, at + query.size(), {}, &PageSearchText::Piece::end);
        SourceRect rect = piece->bounds;
        while (piece != last) {
            const SourceRect& next = (++piece)->bounds;
            rect = {std::fmin(rect.x0, next.x0), std::fmin(rect.y0, next.y0), std::fmax(rect.x1, next.x1),
                    std::fmax(rect.y1, next.y1)};
        }
        hits.push_back({rect, page_index});
        (void)next_character(page.text, at);
    }
    return false;
}

}  // namespace lumora::pdf_ops
