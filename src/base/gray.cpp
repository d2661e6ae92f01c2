#include "base/gray.h"

#include <span>
#include <vector>

#include "base/wide_loops.h"

namespace lumora {
namespace {

// Whether a byte differs from the next one where `inside` says that both belong to one pixel.
LUMORA_WIDE_LOOPS bool has_color(const std::uint8_t* row, std::span<const std::uint8_t> inside) {
    std::uint8_t colored = 0;
    for (std::size_t i = 0; i < inside.size(); ++i)
        colored |= static_cast<std::uint8_t>((row[i] ^ row[i + 1]) & inside[i]);
    return colored != 0;
}

}  // namespace

bool is_gray(const RgbImage& image) {
    if (image.empty()) return true;
    std::vector<std::uint8_t> inside(image.stride() - 1);
    for (std::size_t i = 0; i < inside.size(); ++i) inside[i] = i % 3 == 2 ? 0 : 255;
    for (std::uint32_t y = 0; y < image.height(); ++y)
        if (has_color(image.row(y).data(), inside)) return false;
    return true;
}

}  // namespace lumora
