#pragma once

#include <cstdint>
#include <filesystem>
#include <string_view>

#include "base/image.h"
#include "base/result.h"
#include "jobs/command_context.h"
#include "store/page_source.h"
#include "store/records.h"

namespace lumora::command {

struct PageImage {
    RgbImage image;
    bool is_processed = false;  // the picture that lines and tables lie on
    float dpi = 0;              // of a page out of a PDF
};

// A picture of a page to show: a stored one when there is any, else one made from the
// source at 120 dpi. `prefer_processed` asks for the straightened and cleaned picture.
[[nodiscard]] Result<PageImage> load_page_image_by_kind(CommandContext& context, const Document& document,
                                                        std::uint64_t index, bool prefer_processed);

// The page as it came, to be recognised: the stored picture, or one made from the source.
struct RawPageImage {
    RgbImage image;
    bool is_new = false;  // not stored yet
    float dpi = 0;        // of a new page out of a PDF
};

// `dpi` is for pages of a PDF. One that was stored at another resolution, or is damaged, is
// made again. The error is ready to be kept as the page's own.
[[nodiscard]] Result<RawPageImage> load_raw_page_image(const ProjectStore& store, PdfReader& pdf,
                                                       std::string_view document_id,
                                                       const std::filesystem::path& source,
                                                       std::uint64_t index, float dpi);

}  // namespace lumora::command
