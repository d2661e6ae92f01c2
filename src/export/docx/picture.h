#pragma once

#include <cstdint>
#include <optional>

#include "base/geometry.h"
#include "base/image.h"
#include "export/docx/model.h"

namespace lumora::docx {

struct PictureCut {
    Box region;             // page pixels; may reach over the edge
    bool only_ink = false;  // keep blue and red ink alone: signatures and stamps
    std::uint32_t page_width = 0;
};

// Cuts a region out of the page picture and puts it into a centred paragraph, as wide as it
// is on the page. None for a region without size, or without ink when only that counts.
[[nodiscard]] std::optional<Paragraph> build_docx_picture_paragraph(const RgbImage& page,
                                                                    const PictureCut& cut,
                                                                    std::uint32_t text_width,
                                                                    MediaStore& media);

}  // namespace lumora::docx
