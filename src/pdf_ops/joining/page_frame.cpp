#include "pdf_ops/joining/page_frame.h"

#include <algorithm>
#include <utility>

#include "base/numbers.h"

namespace lumora::pdf_ops {
PdfBox crop_pdf_box(const PdfBox& box, const SourceRect& crop, int rotation) {
    const auto turns = static_cast<std::uint8_t>((4 - rotation / 90) & 3);
    const NormRect upright =
        rotate_normalized_rect(crop, turns).value_or(NormRect{crop.x0, crop.y0, crop.x0, crop.y0});
    constexpr double least = 0.01;
    const double x0 = clamp_to<double>(upright.x0, 0, 1 - least),
                 y0 = clamp_to<double>(upright.y0, 0, 1 - least);
    const double x1 = clamp_to<double>(upright.x1, x0 + least, 1),
                 y1 = clamp_to<double>(upright.y1, y0 + least, 1);
    return {box.x0 + box.width() * x0, box.y1 - box.height() * y1, box.x0 + box.width() * x1,
            box.y1 - box.height() * y0};
}

std::optional<PaperSize> a4_fit_target_size(double width, double height, int rotation, PageFitMode mode) {
    const bool on_its_side = rotation == 90 || rotation == 270;
    if (on_its_side) std::swap(width, height);
    auto sheet = a4_sheet(width, height, mode);
    if (sheet && on_its_side) std::swap(sheet->width, sheet->height);
    return sheet;
}

QPDFMatrix fit_box_on_paper(const PdfBox& box, const PaperSize& paper) {
    const double width = std::max(1.0, box.width()), height = std::max(1.0, box.height());
    const double scale = fitting_scale({width, height}, paper);
    return {scale,
            0,
            0,
            scale,
            (paper.width - width * scale) / 2 - box.x0 * scale,
            (paper.height - height * scale) / 2 - box.y0 * scale};
}

DisplayFrame display_frame(const PdfBox& box, int rotation) {
    const double width = std::max(1.0, box.width()), height = std::max(1.0, box.height());
    const PaperSize upright{width, height}, turned{height, width};
    switch (rotation) {
        case 90:
            return {turned, {0, 1, -1, 0, box.x1, box.y0}};
        case 180:
            return {upright, {-1, 0, 0, -1, box.x1, box.y1}};
        case 270:
            return {turned, {0, -1, 1, 0, box.x0, box.y1}};
        default:
            return {upright, {1, 0, 0, 1, box.x0, box.y0}};
    }
}

}  // namespace lumora::pdf_ops
