#pragma once

#include "layout/page/body_context.h"

namespace lumora::layout {

// How a line is set in the two columns at the head of an official document.
struct HeaderLineStyle {
    bool bold = false;    // the national motto or an issuing body
    bool italic = false;  // a subject, or place and date
    bool operator==(const HeaderLineStyle&) const = default;
};

[[nodiscard]] HeaderLineStyle header_line_style(const TextFacts& text);

// The two columns at the head of an official document, one centred paragraph a line.
// `split_x` is where the columns meet on the page.
[[nodiscard]] TwoColumnBlock build_header_block(LineList left, LineList right, float top, float split_x,
                                                float page_width, std::uint64_t content_width_twips);

// Shares a width out. The columns meet at `ends`, in shares of it.
[[nodiscard]] std::vector<BlockColumn> make_columns(const std::vector<float>& ends,
                                                    std::uint64_t width_twips);

// Takes the head of an official document out of the lines, which must be sorted by their
// tops, and appends it as a block: the two columns around the national motto.
void take_official_head(LineList& lines, const BodyContext& body);

}  // namespace lumora::layout
