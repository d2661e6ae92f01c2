#pragma once

#include <qpdf/QPDF.hh>

// For .cpp files only.
namespace lumora::pdf_ops {

// Documents of one program, and pages that were cleaned one by one, all bring the same fonts: each stays
// once.
void share_font_files(QPDF& output);

}  // namespace lumora::pdf_ops
