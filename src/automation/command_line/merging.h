#pragma once

#include <filesystem>
#include <vector>

#include "automation/command_line/command_line.h"
#include "base/result.h"
#include "pdf_ops/joining/written_pdf.h"

// What `pdf merge` does before and after the joining itself.
namespace lumora::cli {

// The files to join, which can all be opened.
[[nodiscard]] Result<std::vector<std::filesystem::path>> find_files_to_merge(const PdfMerge& command);

// Notes what the new file was made from and tells the user of it.
void finish_merging(const PdfMerge& command, const pdf_ops::WrittenPdf& written);

}  // namespace lumora::cli
