#pragma once

#include <optional>

#include "layout/body_context.h"

namespace lumora::layout {

// Takes the largest part of the page that is set in newspaper columns out of `lines` and
// `others`, the blocks of the page's pictures and tables. None when there is no such part.
[[nodiscard]] std::optional<ColumnSection> take_column_section(std::vector<LineView>& lines,
                                                               std::vector<PageBlock>& others,
                                                               const PageFrame& page,
                                                               const SynthesisContext& text_area);

}  // namespace lumora::layout
