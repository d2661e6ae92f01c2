#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/image.h"
#include "store/overlays.h"
#include "store/page_source.h"

namespace lumora {

// Fractions, 0 to 1, of a page of the source: neither turned nor cropped by the user. A PDF page
// counts as it is shown by default, with its own /Rotate and CropBox applied.
struct SourceRect {
    float x0 = 0;
    float y0 = 0;
    float x1 = 1;
    float y1 = 1;
    bool operator==(const SourceRect&) const = default;
};

// The paper that a page is put on when it is written.
enum class PageFitMode : std::uint8_t { KeepOriginal, FitA4Auto, FitA4Portrait, FitA4Landscape };

enum class BlankVerdict : std::uint8_t { NotBlank, Blank, NotTested };

// One page as the user arranged it. A cheap value: lists of slots are copied and compared whole.
// The recognised text stays in the project store, see PageSource.
struct PageSlot {
    std::uint64_t slot_id = 0;  // stays with the page wherever it moves; never used again
    std::uint8_t rotation = 0;  // clockwise quarter turns, 0 to 3, after the crop
    PageSource source;
    std::optional<SourceRect> crop;
    PageFitMode fit_mode = PageFitMode::KeepOriginal;
    BlankVerdict blank_verdict = BlankVerdict::NotTested;
    std::vector<TextOverlay> text_overlays;
    std::vector<SignaturePlacement> signatures;
    std::vector<RedactionArea> redactions;
    std::vector<TextMark> text_marks;
    bool operator==(const PageSlot&) const = default;
};

// A document as the user arranged it: what the editor shows in a tab and every PDF is written from.
struct PageDocument {
    std::uint64_t id = 0;
    std::string title;
    std::filesystem::path source_path;  // empty: none
    std::vector<PageSlot> slots;
    std::optional<WatermarkConfig> watermark;
    std::optional<PageNumberConfig> page_numbers;
    std::uint64_t next_slot_id = 1;
    std::uint64_t next_overlay_id = 1;

    // Ids are never used again, not even after an undo.
    std::uint64_t take_slot_id() { return next_slot_id++; }
    std::uint64_t take_overlay_id() { return next_overlay_id++; }
};

[[nodiscard]] PageDocument new_pdf_document(std::uint64_t id, const std::filesystem::path& path,
                                            std::uint64_t page_count);
// More than one page: of a TIFF, see count_image_pages().
[[nodiscard]] PageDocument new_image_document(std::uint64_t id, const std::filesystem::path& path,
                                              std::uint64_t page_count = 1);

// Where a rectangle of the source page lies on the page as shown; none when the crop leaves
// nothing of it. Texts, recognised words and findings come to their overlays this way.
[[nodiscard]] std::optional<NormRect> rotate_normalized_rect(const SourceRect& rect,
                                                             std::uint8_t quarter_turns,
                                                             const std::optional<SourceRect>& crop = {});

// The part of a picture of the source page that the crop leaves: at least a hundredth of each
// side, and one pixel.
[[nodiscard]] RgbImage apply_normalized_crop(RgbImage image, const std::optional<SourceRect>& crop);

}  // namespace lumora
