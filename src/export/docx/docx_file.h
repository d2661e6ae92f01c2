#pragma once

#include <cstdint>
#include <filesystem>
#include <span>

#include "base/result.h"
#include "export/docx/builder.h"

namespace lumora::docx {

// Writes recognised pages as a Word file. The target is replaced as a whole or stays as it was.
[[nodiscard]] Result<> write_docx_file(std::vector<Page> pages,
                                       std::span<const document::PageGeometry> geometry,
                                       const PageImages& images, const std::filesystem::path& path,
                                       const ExportProgress& progress = {});

// Where the pictures of a page are kept: a project's folder of pages, and the page's number
// in its file names.
struct StoredPicture {
    std::filesystem::path folder;
    std::uint64_t number = 0;
};

// `places` has one for each page.
[[nodiscard]] PageImages stored_page_images(std::span<const Page> pages, std::vector<StoredPicture> places);

}  // namespace lumora::docx
