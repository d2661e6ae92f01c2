#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "render/pdf_reader.h"
#include "store/page_slots.h"

// Writes arranged pages as one clean PDF. Pages of a PDF are copied with their text, links, form
// fields and bookmarks, and take nothing of other pages along; pictures go in as they are packed.
// Pages with redactions become pictures, so that what was covered is gone.
namespace lumora::pdf_ops {

inline constexpr std::size_t max_output_pages = 5000;

// What is drawn on every page.
struct PageDecorations {
    std::optional<WatermarkConfig> watermark;
    std::optional<PageNumberConfig> page_numbers;
    // For a part of a document that keeps the numbers of the whole: where each page stands there,
    // from 0, and how many pages that has. Empty: the pages are the whole document.
    std::vector<std::uint32_t> positions;
    std::uint32_t page_count = 0;
};

// Hears, several times a second, how many of the pages with redactions are drawn, and says whether to go
// on: its error ends the work, as when the user cancelled it, and comes back.
using OutputProgress = std::function<Result<>(std::size_t drawn)>;

// The finished file in memory. `reader` draws the pages that have redactions.
[[nodiscard]] Result<std::string> build_output_pdf(const std::vector<PageSlot>& slots,
                                                   const PageDecorations& decorations = {},
                                                   PdfReader& reader = isolated_pdf_reader(),
                                                   const OutputProgress& progress = {});

// Writes the file whole or not at all and gives the number of pages.
[[nodiscard]] Result<std::size_t> export_pdf_to_file(const std::vector<PageSlot>& slots,
                                                     const PageDecorations& decorations,
                                                     const std::filesystem::path& target,
                                                     PdfReader& reader = isolated_pdf_reader(),
                                                     const OutputProgress& progress = {});

// The same without decorations.
[[nodiscard]] Result<std::size_t> save_pages_as_pdf(const std::vector<PageSlot>& slots,
                                                    const std::filesystem::path& target);

}  // namespace lumora::pdf_ops
