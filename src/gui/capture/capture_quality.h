#pragma once

#include <filesystem>

#include "base/image.h"

namespace lumora::gui {

// Small print on the screen reads better in a document when it is doubled and its edges are sharpened.
// Only pictures of limited size can be.
[[nodiscard]] bool can_sharpen(const PixelRect& region);
[[nodiscard]] Result<RgbImage> sharpen_twofold(const RgbImage& picture);

// With `ending` unless the name has one of a picture already: what else stands behind a dot belongs to the
// name, "Hóa đơn 12.2026".
[[nodiscard]] std::filesystem::path picture_path(std::filesystem::path path, std::string_view ending);

// Writes the picture in the format that the name's extension stands for, or leaves the target as it was.
[[nodiscard]] Result<> save_capture(const RgbImage& picture, const std::filesystem::path& path);

}  // namespace lumora::gui
