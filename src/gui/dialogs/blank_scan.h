#pragma once

#include <vector>

#include "gui/state/followed_task.h"
#include "pdf_ops/pages/blank_pages.h"

namespace lumora::gui {

// Which pages are blank, for a worker that shows its progress.
[[nodiscard]] Result<pdf_ops::BlankScanResult> scan_blank_pages(CommandContext& context,
                                                                std::vector<PageSlot> slots,
                                                                TaskProgress& task);

}  // namespace lumora::gui
