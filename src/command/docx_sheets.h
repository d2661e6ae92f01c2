#pragma once

#include <filesystem>
#include <span>
#include <vector>

#include "base/result.h"
#include "export/docx/page_geometry.h"
#include "pdf_ops/objects/page_size.h"
#include "render/pdf_reader.h"
#include "store/records.h"

namespace lumora::command {

// The paper of each page to export, from the PDF that the pages came from.
[[nodiscard]] Result<std::vector<docx::PageGeometry>> classify_pages_for_docx(
    PdfReader& pdf, const std::filesystem::path& source, std::span<const Page> pages);

// Points to twips. Word knows no side over 22 inches: larger pages shrink as a whole.
[[nodiscard]] docx::PageGeometry docx_sheet(const pdf_ops::PdfPageSize& size);

}  // namespace lumora::command
