#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "base/export_progress.h"
#include "base/image.h"
#include "base/result.h"
#include "document/page_geometry.h"
#include "export/docx/format/model.h"
#include "store/records.h"

namespace lumora::docx {

// Where the pictures of pages come from, by the page's position in the export. Any of them
// may be missing.
struct PageImages {
    // The picture that lines and tables lie on. Asked at most once for each page that needs it,
    // by several threads at a time.
    std::function<std::optional<RgbImage>(std::size_t)> stored;
    // Whether `stored` would find one, without the work of reading it.
    std::function<bool(std::size_t)> has_stored;
    // The source page as it prints, for pages that become one picture.
    std::function<Result<RgbImage>(std::size_t)> rendered;
};

// Turns recognised pages into a document that one can go on writing in: one set of font
// sizes, paragraphs and tables whole across pages, real lists, pictures, and the paper of the
// source. `geometry` has a record for each page, or none.
[[nodiscard]] Result<Document> build_docx_document(std::vector<Page> pages,
                                                   std::span<const document::PageGeometry> geometry,
                                                   const PageImages& images,
                                                   const ExportProgress& progress = {});

}  // namespace lumora::docx
