#pragma once

#include <cstdint>
#include <optional>

#include "export/docx/format/model.h"
#include "layout/paragraphs/paragraph.h"
#include "store/records.h"

namespace lumora::docx {

// The short rule that the page has below a centred paragraph, as a low paragraph to follow it.
// `text` is what became of the paragraph; the rule takes its room from the gap that it leaves. One
// that touches the text along all of its length underlines it instead, centred or not.
[[nodiscard]] std::optional<Paragraph> take_rule_below(const Page& page, const layout::ParagraphBlock& block,
                                                       std::uint32_t text_width, float twips_a_pixel,
                                                       Paragraph& text);

}  // namespace lumora::docx
