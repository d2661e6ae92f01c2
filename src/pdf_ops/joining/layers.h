#pragma once

#include <vector>

#include "pdf_ops/joining/source_pdf.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// Brings along which layers are shown. After all pages are copied: layers that they don't use stay
// behind. Without this a reader would show every layer that was switched off.
void copy_layers(QPDF& output, const std::vector<SourcePdf*>& sources);

}  // namespace lumora::pdf_ops
