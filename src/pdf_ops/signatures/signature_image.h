#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "base/image.h"
#include "base/result.h"

namespace lumora::pdf_ops {

// The pen strokes of a signature, taken off its paper: a picture on a clear ground, cut to the ink
// with a margin of 6 pixels. `picture` is a scan or a photograph; the paper may be shaded. A higher
// `strength`, 0.25 to 2.5, also takes fainter strokes. Without any ink the whole picture comes back, clear.
[[nodiscard]] RgbaImage extract_signature_ink(const RgbImage& picture, float strength);

// The part that holds ink, with `margin` pixels around it; all of a picture without ink.
[[nodiscard]] RgbaImage crop_signature_to_ink(const RgbaImage& image, std::uint32_t margin);

// The picture that the user copied, on white: to take the ink from. `clipboard` asks the window system
// for it and gives an error when it holds none.
[[nodiscard]] Result<RgbImage> read_clipboard_image(const std::function<Result<RgbaImage>()>& clipboard);

// What a placed or saved signature carries.
[[nodiscard]] Result<std::string> encode_signature_png(const RgbaImage& image);
[[nodiscard]] Result<RgbaImage> decode_png_to_rgba(std::string_view bytes);

}  // namespace lumora::pdf_ops
