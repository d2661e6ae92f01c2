#pragma once

#include "base/image.h"
#include "base/task.h"
#include "pdf_ops/clean/sheet_plan.h"
#include "store/page_slots.h"

namespace lumora::pdf_ops {

struct ScanCleanOptions {
    bool normalize_background = false;
    bool orient_by_source_size = false;  // the shape of the paper is that of the page as it came
    SheetPlan came;                      // how the page came to lie as the picture shows it; empty: as it is
};

struct ScanCleanResult {
    RgbImage image;
    SourceRect crop;                             // the part of the page as it came that the image shows
    float skew_deg = 0;                          // that was undone; positive: the text ran down to the right
    PageFitMode paper = PageFitMode::FitA4Auto;  // the A4 sheet that suits the page
    bool needs_reframe = false;                  // borders were cut or margins made anew
    bool deskewed = false;
    bool whitened = false;  // normalising has changed what one sees
    SheetPlan sheet;        // makes the same of the page itself, but for the whitening
};

// Makes a tidy page of a scanned one: without the scanner's dark borders, straight, and with even
// margins on paper of A4 proportions. Nothing written is lost, also not a lone page number at
// the foot. A page that is tidy already keeps its picture. What a cancelled task gives is worth nothing.
[[nodiscard]] ScanCleanResult clean_scan_page_image(RgbImage page, const ScanCleanOptions& options = {},
                                                    const Task& task = {});

}  // namespace lumora::pdf_ops
