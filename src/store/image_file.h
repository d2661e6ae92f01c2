#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <utility>

#include "base/image.h"
#include "base/result.h"

namespace lumora {

// Reads a picture of at most 256 MiB: PNG, JPEG, TIFF, WebP, GIF, BMP or AVIF, told by its
// content and not by its name. `page` chooses one of a TIFF file, from 0; of other files with
// several frames the first counts. Photographs stand upright, transparent parts are white. Links are refused;
// resolve them first.
//
// Files may come from anywhere: sizes are checked before pixels are allocated, and a
// broken or cut-off file is an error.
[[nodiscard]] Result<RgbImage> load_image_with_limits(const std::filesystem::path& path,
                                                      std::size_t page = 0);

// The same for a picture in memory.
[[nodiscard]] Result<RgbImage> decode_image(std::string_view bytes, std::size_t page = 0);

// The same with its transparent parts, which PNG files alone keep here.
[[nodiscard]] Result<RgbaImage> decode_image_with_alpha(std::string_view bytes);

// How many pages a TIFF file has. 1 for everything else.
[[nodiscard]] std::size_t count_image_pages(const std::filesystem::path& path);

// Whether the file has lost detail to its packing, as photographs do: JPEG, AVIF, most WebP. Without
// loss such a picture needs many times the space and looks no better.
[[nodiscard]] bool is_packed_with_loss(std::string_view bytes);

// The resolution that a PNG, JPEG, TIFF or BMP file in memory names; 0: none.
[[nodiscard]] float read_image_dpi(std::string_view bytes);

// An 8-bit RGB PNG, packed for speed rather than size. A resolution of 0 is left out.
[[nodiscard]] Result<std::string> encode_png(const RgbImage& image, float dpi = 0);

[[nodiscard]] Result<std::string> encode_png(const RgbaImage& image);

// A small PNG for a drawing of at most 256 colours; empty when the picture has more.
[[nodiscard]] Result<std::string> encode_drawing(const RgbImage& image);

// `quality`: 1 to 100.
[[nodiscard]] Result<std::string> encode_jpeg(const RgbImage& image, int quality);

// Without loss. A WebP has sides of at most 16,383 pixels.
[[nodiscard]] Result<std::string> encode_tiff(const RgbImage& image, float dpi = 0);
// A TIFF in one strip of fax group 4. `rows` hold a bit for each pixel, 1 for black, and start at
// whole bytes.
[[nodiscard]] Result<std::string> encode_fax(std::string_view rows, std::uint32_t width,
                                             std::uint32_t height);
[[nodiscard]] Result<std::string> encode_webp(const RgbImage& image);
[[nodiscard]] Result<std::string> encode_bmp(const RgbImage& image);

// The resolution that encode_png wrote; 0 when there is none.
[[nodiscard]] float read_png_dpi(const std::filesystem::path& path);

// Width and height as the head of a PNG file names them; 0 when it is none.
[[nodiscard]] std::pair<std::uint32_t, std::uint32_t> read_png_size(const std::filesystem::path& path);

}  // namespace lumora
