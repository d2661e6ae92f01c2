#pragma once

#include <vector>

#include "layout/page/body_context.h"

namespace lumora::layout {

// Takes the largest part of the page that is set in columns out of `lines` and `others`, the
// blocks of the page's pictures and tables. Gives one section for text that flows on from column
// to column, and rows for paragraphs that stand beside their translation; nothing when there is
// no such part.
[[nodiscard]] std::vector<PageBlock> take_columns(std::vector<LineView>& lines,
                                                  std::vector<PageBlock>& others, const PageFrame& page,
                                                  const SynthesisContext& text_area);

}  // namespace lumora::layout
