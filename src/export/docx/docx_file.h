#pragma once

#include <cstdint>
#include <filesystem>
#include <span>

#include "base/result.h"
#include "export/docx/builder.h"
#include "preprocess/stored_page_image.h"

namespace lumora::docx {

// Writes recognised pages as a Word file. The target is replaced as a whole or stays as it was.
[[nodiscard]] Result<> write_docx_file(std::vector<Page> pages,
                                       std::span<const document::PageGeometry> geometry,
                                       const PageImages& images, const std::filesystem::path& path,
                                       const ExportProgress& progress = {});

// `places` has one for each page.
[[nodiscard]] PageImages stored_page_images(std::span<const Page> pages,
                                            std::vector<preprocess::StoredPageImage> places);

}  // namespace lumora::docx
