#pragma once

#include <filesystem>
#include <string_view>

#include "base/image.h"
#include "base/result.h"

namespace lumora::pdf_ops {

// Keeps the new picture of a page that was cleaned, as a PNG file below the folder of projects,
// and gives its path. No file is ever written twice; pages name it as their source, so only
// whoever owns all those pages may remove it. `dpi` 0: unknown.
[[nodiscard]] Result<std::filesystem::path> store_edited_page_image(
    const std::filesystem::path& projects_root, const RgbImage& image, std::string_view tag, float dpi = 0);

}  // namespace lumora::pdf_ops
