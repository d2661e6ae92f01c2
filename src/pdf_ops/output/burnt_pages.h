#pragma once

#include "pdf_ops/output/assemble.h"
#include "platform/temporary_folder.h"

namespace lumora::pdf_ops {

// The job for the slots, with every page that has redactions replaced by a picture in which
// nothing can be read under them. The pictures lie in `folder`. `progress` is asked before each.
[[nodiscard]] Result<OutputJob> burn_redacted_pages(const std::vector<PageSlot>& slots,
                                                    const PageDecorations& decorations, PdfReader& reader,
                                                    const TemporaryFolder& folder,
                                                    const OutputProgress& progress);

}  // namespace lumora::pdf_ops
