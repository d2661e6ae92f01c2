#pragma once

#include "pdf_ops/joining/form_fields.h"
#include "pdf_ops/joining/link_targets.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// Brings the links, notes and form fields of the source page onto the page. Links to pages that
// are not in the output are left out.
void copy_annotations(QPDF& output, PlacedPage& placed, const LinkTargets& targets, FormFields& form);

}  // namespace lumora::pdf_ops
