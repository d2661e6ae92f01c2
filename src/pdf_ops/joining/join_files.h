#pragma once

#include <filesystem>
#include <vector>

#include "pdf_ops/joining/written_pdf.h"
#include "platform/helper_process.h"
#include "store/page_slots.h"

namespace lumora::pdf_ops {

// Starts to write all pages of these PDFs, one file after the other, into a new one: see receive_pdf. The
// work is done by a copy of this process that can change nothing; see HelperProcess::copy.
[[nodiscard]] Result<HelperProcess> start_joining(const std::vector<std::filesystem::path>& files,
                                                  PageFitMode fit_mode);

}  // namespace lumora::pdf_ops
