#pragma once

#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjectHandle.hh>
#include <string>

#include "pdf_ops/joining/page_frame.h"
#include "pdf_ops/joining/source_pdf.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// A page of the output while it is made.
struct PlacedPage {
    QPDFObjectHandle page;
    SourcePdf* source = nullptr;  // null for pictures
    std::size_t source_index = 0;
    PdfBox shown;          // the part of the source page, or the picture, that is left
    QPDFMatrix moved;      // from the coordinates of the source to those of this page
    std::string prepared;  // operators that come before the page's own and hold for them alone
    std::string overlay;   // drawn on top, in the page's first graphics state
};

// Takes along what the page draws with, and nothing else of its file: its links and form fields
// follow later, when all pages are there.
[[nodiscard]] Result<PlacedPage> copy_source_page(QPDF& output, SourcePdf& source, const PageSlot& slot);

// Makes a box the whole page.
void set_page_box(QPDFObjectHandle page, const PdfBox& box);

// Puts `prepared` and `overlay` around the page's own operators.
void finish_contents(QPDF& output, PlacedPage& placed);

}  // namespace lumora::pdf_ops
