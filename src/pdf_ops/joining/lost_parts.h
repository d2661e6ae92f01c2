#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "pdf_ops/joining/source_pdf.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// Tells the user what belongs to whole files and doesn't come along with their pages: attached files,
// digital signatures, scripts.
[[nodiscard]] std::vector<std::string> describe_lost_parts(const std::vector<SourcePdf*>& sources);

}  // namespace lumora::pdf_ops
