#pragma once

#include <map>
#include <optional>
#include <string>

#include "pdf_ops/joining/placed_page.h"
#include "pdf_ops/output/output_pdf.h"
#include "pdf_ops/output/overlay_fonts.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// What all pages of one output share in their overlays.
class OverlayResources {
  public:
    explicit OverlayResources(QPDF& output) : output_(output), fonts_(output) {}

    [[nodiscard]] OverlayFonts& fonts() { return fonts_; }

    // Nothing when the picture cannot be read.
    [[nodiscard]] std::optional<QPDFObjectHandle> signature(const RasterPng& png);
    [[nodiscard]] std::optional<QPDFObjectHandle> logo(const std::filesystem::path& path);

    // The graphics state that these entries describe.
    [[nodiscard]] QPDFObjectHandle graphics_state(const std::string& entries);

  private:
    QPDF& output_;
    OverlayFonts fonts_;
    std::map<std::string, std::optional<QPDFObjectHandle>> pictures_;  // by their file or its path
    std::map<std::string, QPDFObjectHandle> states_;
};

// Draws what lies over the page: marks, the watermark, signatures and stamps, texts and the page
// number, in this order. Watermark and number belong to the sheet, all else to the page, which may lie
// smaller on it. `index` is the place among `page_count` pages of the output.
[[nodiscard]] Result<> draw_page_overlays(OverlayResources& resources, PlacedPage& placed,
                                          const PageSlot& slot, const PageDecorations& decorations,
                                          std::size_t index, std::size_t page_count);

}  // namespace lumora::pdf_ops
