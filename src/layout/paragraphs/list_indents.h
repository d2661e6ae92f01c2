#pragma once

#include <span>

#include "layout/paragraphs/paragraph_measures.h"

namespace lumora::layout {

// Gives the items of every list their indents and levels, by their left edges.
void indent_lists(const ParagraphMeasures& measures, std::span<ParagraphBlock> paragraphs);

}  // namespace lumora::layout
