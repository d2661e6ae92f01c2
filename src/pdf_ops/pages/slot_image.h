#pragma once

#include <cstdint>

#include "base/image.h"
#include "base/result.h"
#include "render/pdf_reader.h"
#include "store/page_slots.h"

// Pictures of the pages that a user arranges.
namespace lumora::pdf_ops {

// The page as its file has it; `dpi` is for pages of a PDF.
[[nodiscard]] Result<RgbImage> load_source_image(PdfReader& pdf, const PageSource& source, float dpi);

// Cut and turned as the slot says, so that overlays fit.
[[nodiscard]] RgbImage apply_slot_geometry(RgbImage page, const PageSlot& slot);

// The page as shown, without its overlays: at most 1,100 pixels on the longer side.
[[nodiscard]] Result<RgbImage> render_page_slot_preview(PdfReader& pdf, const PageSlot& slot);

// For thumbnails: the source's page with at most `max_side` pixels on the longer side.
[[nodiscard]] Result<RgbImage> load_page_slot_image_scaled(PdfReader& pdf, const PageSource& source,
                                                           float dpi, std::uint32_t max_side);

// Makes a picture smaller, with sides of at least `least_side`; a factor of 1 or more leaves it as
// it is.
[[nodiscard]] RgbImage scale_image_by_factor(RgbImage image, float factor, std::uint32_t least_side = 1);

// The same to at most `max_side` pixels on the longer side.
[[nodiscard]] RgbImage fit_image(RgbImage image, std::uint32_t max_side, std::uint32_t least_side = 1);

struct FramedImage {
    RgbImage image;
    bool framed = false;
    NormRect placement{0, 0, 1, 1};  // where the picture lies on the paper
};

// Puts the picture in the middle of a white A4 sheet, without scaling it.
[[nodiscard]] FramedImage frame_image_on_a4_paper(RgbImage image, PageFitMode mode);

}  // namespace lumora::pdf_ops
