#pragma once

#include <span>

#include "export/docx/format/model.h"
#include "export/docx/print/page_geometry.h"
#include "store/records.h"

namespace lumora::docx {

// Takes out of the pages what stands in the margin of all of them, or of all but the first: the
// name of a journal, "Trang 2/15", a lone number that rises with the pages. It becomes the
// document's header and footer, as printed but for the number of the page. What may belong to the
// pages themselves stays there: letterheads, signatures, the numbers of receipts.
[[nodiscard]] RunningText take_running_text(std::span<Page> pages, std::span<const PageGeometry> geometry);

}  // namespace lumora::docx
