#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "base/result.h"
#include "document/page_geometry.h"
#include "pdf_ops/pages/recognized_places.h"
#include "render/pdf_reader.h"
#include "store/records.h"

namespace lumora::command {

// The paper of each page to export, from the PDF that the pages came from.
[[nodiscard]] Result<std::vector<document::PageGeometry>> classify_pages_for_docx(
    PdfReader& pdf, const std::filesystem::path& source, std::span<const Page> pages);

// Where a page to export was recognised. Its own index may be that of its place in the export.
struct PageOrigin {
    std::string project_id;
    std::uint64_t index = 0;       // in the project and its source
    std::filesystem::path source;  // the PDF or picture
    // What the user covered. The page's texts are without it already; its pictures are not.
    std::vector<pdf_ops::CoveredArea> covered;
};

// The same for pages out of several files, with an origin for each page. Empty when no PDF
// tells anything, so that the export chooses the paper.
[[nodiscard]] std::vector<document::PageGeometry> describe_paper(PdfReader& pdf, std::span<const Page> pages,
                                                                 std::span<const PageOrigin> origins);

// The sizes of these pages of a PDF in points.
[[nodiscard]] Result<std::vector<PdfPageSize>> read_paper(PdfReader& pdf, const std::filesystem::path& source,
                                                          std::span<const std::uint64_t> pages);

// Points to twips. Word knows no side over 22 inches: larger pages shrink as a whole.
[[nodiscard]] document::PageGeometry docx_sheet(const PdfPageSize& size);

}  // namespace lumora::command
