#pragma once

#include <tiffio.h>

#include <array>
#include <memory>

#include "store/memory_file.h"

// For .cpp files only: TIFF files in memory, read with the TIFF library.
namespace lumora {

using TiffFile = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

// Null when the bytes are no TIFF. `file` must outlive the result.
[[nodiscard]] TiffFile open_tiff(MemoryFile& file);

// False when there is no such page; the first is 0.
[[nodiscard]] bool go_to_tiff_page(TIFF* tiff, std::size_t page);

// Pixels to the inch along both sides of the page that is open; 0: not named.
[[nodiscard]] std::array<float, 2> tiff_resolution(TIFF* tiff);

}  // namespace lumora
