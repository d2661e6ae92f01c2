#include "pdf_ops/pages/slot_image.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "preprocess/transform.h"
#include "store/image_file.h"
#include "store/paper_size.h"

namespace lumora::pdf_ops {

Result<RgbImage> load_source_image(PdfReader& pdf, const PageSource& source, float dpi) {
    if (source.is_pdf_page) {
        const auto page = std::min<std::uint64_t>(source.page_index, max_pdf_pages);  // which is refused
        return pdf.render_pdf_page(source.path, static_cast<std::uint32_t>(page), dpi);
    }
    auto image = load_image_with_limits(source.path, source.page_index);
    if (!image) return fail("Không thể đọc ảnh: " + source.path.string(), image.error());
    return image;
}

RgbImage apply_slot_geometry(RgbImage page, const PageSlot& slot) {
    page = apply_normalized_crop(std::move(page), slot.crop);
    if (slot.rotation % 4 == 0) return page;
    return preprocess::rotate_image_by_right_angle(page, slot.rotation % 4 * 90);
}

Result<RgbImage> render_page_slot_preview(PdfReader& pdf, const PageSlot& slot) {
    return fit_image(apply_slot_geometry(TRY(load_source_image(pdf, slot.source, 120)), slot), 1100);
}

Result<RgbImage> load_page_slot_image_scaled(PdfReader& pdf, const PageSource& source, float dpi,
                                             std::uint32_t max_side) {
    return fit_image(TRY(load_source_image(pdf, source, dpi)), max_side);
}

RgbImage scale_image_by_factor(RgbImage image, float factor, std::uint32_t least_side) {
    if (image.empty() || !(factor < 1)) return image;
    const auto scaled = [&](std::uint32_t side) {
        return std::max(least_side, to_integer<std::uint32_t>(std::round(static_cast<float>(side) * factor)));
    };
    return preprocess::resize_rgb_image(image, scaled(image.width()), scaled(image.height()));
}

RgbImage fit_image(RgbImage image, std::uint32_t max_side, std::uint32_t least_side) {
    const std::uint32_t longest = std::max({image.width(), image.height(), 1u});
    return scale_image_by_factor(std::move(image),
                                 static_cast<float>(std::max(max_side, 1u)) / static_cast<float>(longest),
                                 least_side);
}

FramedImage frame_image_on_a4_paper(RgbImage image, PageFitMode mode) {
    const double width = image.width(), height = image.height();
    const auto paper = a4_sheet(width, height, mode);
    if (image.empty() || !paper) return {std::move(image)};
    const double scale = fitting_scale({width, height}, *paper);
    const auto side = [&](double points, std::uint32_t least) {
        return std::max(static_cast<std::uint32_t>(std::lround(points / scale)), least);
    };
    const std::uint32_t sheet_width = side(paper->width, image.width());
    const std::uint32_t sheet_height = side(paper->height, image.height());
    if (sheet_width == image.width() && sheet_height == image.height()) return {std::move(image)};
    auto sheet = RgbImage::create(sheet_width, sheet_height);
    if (!sheet) return {std::move(image)};
    const std::uint32_t x = (sheet_width - image.width()) / 2, y = (sheet_height - image.height()) / 2;
    for (std::uint32_t row = 0; row < image.height(); ++row)
        std::ranges::copy(image.row(row), sheet->row(y + row).begin() + std::ptrdiff_t{x} * 3);
    const auto share = [](std::uint32_t part, std::uint32_t whole) {
        return static_cast<float>(part) / static_cast<float>(whole);
    };
    return {std::move(*sheet),
            true,
            {share(x, sheet_width), share(y, sheet_height), share(x + image.width(), sheet_width),
             share(y + image.height(), sheet_height)}};
}

}  // namespace lumora::pdf_ops
