#pragma once

#include <filesystem>
#include <span>

#include "base/result.h"
#include "export/docx/builder.h"

namespace lumora::docx {

// Writes recognised pages as a Word file. The target is replaced as a whole or stays as it was.
[[nodiscard]] Result<> write_docx_file(std::span<const Page> pages, std::span<const PageGeometry> geometry,
                                       const PageImages& images, const std::filesystem::path& path);

// The pictures of a project's pages, by the pages' own numbers.
[[nodiscard]] PageImages images_in_folder(std::span<const Page> pages,
                                          const std::filesystem::path& pages_folder);

}  // namespace lumora::docx
