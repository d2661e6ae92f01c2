#include "pdf_ops/output/picture_size.h"

#include <algorithm>

namespace lumora::pdf_ops {
namespace {

constexpr float default_dpi = 150;

// Cameras and drawing programs write 72 or 96 into everything. A page larger than A3 shows that
// nobody measured it.
bool is_believable(const PaperSize& size, std::array<float, 2> dpi) {
    constexpr float rarely_measured = 100;
    constexpr double a3_height = 1191;
    return std::max(dpi[0], dpi[1]) >= rarely_measured || std::max(size.width, size.height) <= a3_height;
}

}  // namespace

PaperSize picture_size(std::uint32_t width, std::uint32_t height, std::array<float, 2> dpi) {
    constexpr double least_side = 72;
    const auto at = [&](std::array<float, 2> resolution) {
        return PaperSize{std::max(least_side, width * 72.0 / resolution[0]),
                         std::max(least_side, height * 72.0 / resolution[1])};
    };
    const bool named = dpi[0] > 0 && dpi[1] > 0;
    const PaperSize size = at(named ? dpi : std::array{default_dpi, default_dpi});
    return !named || is_believable(size, dpi) ? size : at({default_dpi, default_dpi});
}

}  // namespace lumora::pdf_ops
