#pragma once

#include <filesystem>

#include "base/image.h"

namespace lumora::gui {

// Small print on the screen reads better in a document when it is doubled and its edges are sharpened.
// Only pictures of limited size can be.
[[nodiscard]] bool can_sharpen(const PixelRect& region);
[[nodiscard]] Result<RgbImage> sharpen_twofold(const RgbImage& picture);

// Writes the picture in the format that the name's extension stands for, or leaves the target as it was.
[[nodiscard]] Result<> save_capture(const RgbImage& picture, const std::filesystem::path& path);

}  // namespace lumora::gui
