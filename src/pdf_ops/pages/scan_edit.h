#pragma once

#include <cstdint>

#include "base/image.h"
#include "base/result.h"
#include "jobs/command_context.h"
#include "store/page_slots.h"

// Cleaning of single scanned pages. A cleaned page has a new picture as its source.
namespace lumora::pdf_ops {

enum class ScanEditKind : std::uint8_t {
    KeepOriginal,  // up to FitA4Landscape: only the paper changes, as PageFitMode says
    FitA4Auto,
    FitA4Portrait,
    FitA4Landscape,
    Beautify,      // white paper, dark print, and all that BalanceFrame does
    BalanceFrame,  // upright, straight, without borders, with even margins on A4
};

// Whether a page is a picture of paper. Others are drawn by a program and have nothing to clean.
[[nodiscard]] Result<bool> is_scan(PdfReader& pdf, const PageSource& source);

// Gives the changed slot. A page that only moves keeps its picture as it is packed, and every page keeps the
// text that it can be searched by. Pages that are no scans stay text, and BalanceFrame only puts them on A4.
// A page with overlays keeps its geometry, or they would lie elsewhere: Beautify only whitens its paper,
// BalanceFrame fails when it would have to move anything.
[[nodiscard]] Result<PageSlot> apply_page_slot_operation(CommandContext& context, const PageSlot& slot,
                                                         ScanEditKind kind, const Task& task = {});

// What the dialog shows before the operation is applied. Redactions are burnt in.
struct SlotBeforeAfter {
    RgbImage before;  // both on their paper, at most 1,000 pixels on the longer side
    RgbImage after;
    NormRect kept{0, 0, 1, 1};     // the part of `before` that stays; all of it when more than a crop changes
    NormRect content{0, 0, 1, 1};  // where the page lies on the paper of `after`
    float skew_deg = 0;            // that was undone
};

[[nodiscard]] Result<SlotBeforeAfter> render_page_slot_final_image(CommandContext& context,
                                                                   const PageSlot& slot, ScanEditKind kind);

struct OrientedImage {
    RgbImage image;
    int turned = 0;  // clockwise degrees
};

// Turns a page upright whose text runs sideways or on its head. What the user turned or put
// overlays on stays as it is.
[[nodiscard]] OrientedImage auto_orient_page_image(RgbImage image, const PageSlot& slot,
                                                   const Task& task = {});

}  // namespace lumora::pdf_ops
