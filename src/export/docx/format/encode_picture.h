#pragma once

#include <string>

#include "base/image.h"
#include "base/result.h"

namespace lumora::docx {

struct EncodedPicture {
    std::string bytes;
    std::string extension;  // "png" or "jpeg"
};

// Small enough to be mailed: drawings of few colours without loss, everything that came out
// of a scanner or a camera as JPEG, which takes a tenth of the room there.
// `dpi`: as it will print; more than an office printer shows is left out of a JPEG.
[[nodiscard]] Result<EncodedPicture> encode_picture(const RgbImage& picture, float dpi);

}  // namespace lumora::docx
