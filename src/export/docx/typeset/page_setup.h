#pragma once

#include "document/page_entries.h"
#include "document/running_text.h"
#include "export/docx/format/model.h"

namespace lumora::docx {

[[nodiscard]] Section page_section(const document::PageEntry& entry);

// Puts headers and footers into a document whose sections are all there.
void set_running_text(Document& document, const document::RunningText& running);

}  // namespace lumora::docx
