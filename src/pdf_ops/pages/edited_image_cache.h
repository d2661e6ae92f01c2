#pragma once

#include <filesystem>
#include <string_view>

#include "base/result.h"

namespace lumora::pdf_ops {

[[nodiscard]] std::filesystem::path edited_pages_folder(const std::filesystem::path& projects_root);

// Keeps a page that was cleaned, a PDF, as a file below the folder of projects, and gives its path. No file
// is ever written twice; pages name it as their source, so only whoever owns all those pages may remove it.
[[nodiscard]] Result<std::filesystem::path> store_edited_page(const std::filesystem::path& projects_root,
                                                              std::string_view pdf, std::string_view tag);

}  // namespace lumora::pdf_ops
