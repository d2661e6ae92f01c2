#pragma once

#include "pdf_ops/clean/sheet_plan.h"
#include "pdf_ops/joining/placed_page.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// Moves a page onto its new sheet without touching what it draws. `cover`, a picture of the whole sheet,
// hides all of it; null: none.
void put_on_sheet(QPDF& output, PlacedPage& placed, const SheetPlan& plan, const QPDFObjectHandle* cover);

}  // namespace lumora::pdf_ops
