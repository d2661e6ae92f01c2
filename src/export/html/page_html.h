#pragma once

#include <string>

#include "base/result.h"
#include "layout/model/blocks.h"

// A recognised page for the clipboard: HTML that word processors paste as formatted paragraphs and
// tables, and the same as plain text.
namespace lumora {

struct RichText {
    std::string html;  // a whole document
    std::string text;
};

[[nodiscard]] Result<RichText> build_page_word_html(const Page& page);

// The same for what was read in a part of the screen or of a page. Lists keep their lines, one below the
// other also in the plain text.
[[nodiscard]] Result<RichText> build_excerpt_word_html(const Page& page);
[[nodiscard]] RichText build_paragraph_word_html(const layout::ParagraphBlock& paragraph);

// With the marker of a list item or the number of a heading.
[[nodiscard]] std::string paragraph_plain_text(const layout::ParagraphBlock& paragraph);

}  // namespace lumora
