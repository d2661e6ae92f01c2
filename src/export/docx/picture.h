#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "base/geometry.h"
#include "base/image.h"
#include "export/docx/format/model.h"
#include "store/records.h"

namespace lumora::docx {

struct PictureCut {
    Box region;  // page pixels; may reach over the edge
    float twips_a_pixel = 0;
    std::uint32_t most_width = 0;      // twips
    std::uint32_t most_height = 9500;  // twips

    bool without_rims = false;  // of the coloured ground of headings above and below

    // Signatures and seals: keep their ink alone, on white. Black ink counts too.
    bool only_ink = false;
    std::vector<Box> print;            // without its black ink: seals often lie over the typed name
    std::vector<Box> shown_elsewhere;  // none of its ink
};

// The layout model often finds only a part of a seal or a signature. Widens the box as far as
// coloured ink goes on over its edges. `sheet_width`: of an A4 sheet, in pixels.
[[nodiscard]] Box with_whole_ink(const RgbImage& page, const Box& part, float sheet_width);

// How wide an A4 sheet with the page's letters is, in pixels: a smaller sheet has seals as large.
[[nodiscard]] float sheet_width(const Page& page);

struct CutPicture {
    Picture picture;
    Box region;  // what it shows of the page, in its pixels
};

// Cuts a region out of the page picture, as large as it is on the page. None for a region without
// size, or without ink when only that counts.
[[nodiscard]] std::optional<CutPicture> cut_picture(const RgbImage& page, const PictureCut& cut,
                                                    MediaStore& media);

// The same in a centred paragraph of its own.
[[nodiscard]] std::optional<Paragraph> build_docx_picture_paragraph(const RgbImage& page,
                                                                    const PictureCut& cut, MediaStore& media);

}  // namespace lumora::docx
