#pragma once

#include <span>

#include "document/footnotes.h"
#include "export/docx/format/model.h"

namespace lumora::docx {

// Makes real footnotes of those that stood on the pages: their marks in the text refer to them. A note
// whose mark is not in the text ends the document.
void set_footnotes(Document& document, std::span<const document::Footnote> footnotes);

}  // namespace lumora::docx
