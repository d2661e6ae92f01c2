#pragma once

#include <optional>
#include <qpdf/QPDFMatrix.hh>

#include "pdf_ops/objects/page_attributes.h"
#include "store/page_slots.h"
#include "store/paper_size.h"

// For .cpp files only. Three frames meet in a page of the output: its own coordinates (PdfBox),
// the page as the source shows it (SourceRect) and the page as the user arranged it (NormRect).
namespace lumora::pdf_ops {

// The part of `box` that a crop leaves. `rotation` is the page's own, which the crop was made under.
// At least a hundredth of each side remains.
[[nodiscard]] PdfBox crop_pdf_box(const PdfBox& box, const SourceRect& crop, int rotation);

// The A4 sheet for a page of that size, both before `rotation` turns them; none for KeepOriginal.
[[nodiscard]] std::optional<PaperSize> a4_fit_target_size(double width, double height, int rotation,
                                                          PageFitMode mode);

// Scales and centres a box on paper whose lower left corner is the origin.
[[nodiscard]] QPDFMatrix fit_box_on_paper(const PdfBox& box, const PaperSize& paper);

// The page as shown, with the origin at its lower left corner: where overlays are drawn. Its unit is the
// page's own, as on the screen: what lies on a large plan is as large beside its text as on a letter.
struct DisplayFrame {
    PaperSize size;
    QPDFMatrix to_page;  // into the page's own coordinates
};
[[nodiscard]] DisplayFrame display_frame(const PdfBox& box, int rotation);

}  // namespace lumora::pdf_ops
