#include "base/gray.h"

#include <vector>

namespace lumora {

// Whether each byte equals the next one, but for those that end a pixel.
bool is_gray(const RgbImage& image) {
    if (image.empty()) return true;
    std::vector<std::uint8_t> inside(image.stride() - 1);
    for (std::size_t i = 0; i < inside.size(); ++i) inside[i] = i % 3 == 2 ? 0 : 255;
    for (std::uint32_t y = 0; y < image.height(); ++y) {
        const std::uint8_t* row = image.row(y).data();
        std::uint8_t colored = 0;
        for (std::size_t i = 0; i < inside.size(); ++i)
            colored |= static_cast<std::uint8_t>((row[i] ^ row[i + 1]) & inside[i]);
        if (colored) return false;
    }
    return true;
}

}  // namespace lumora
