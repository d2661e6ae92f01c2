#pragma once

#include "pdf_ops/output/link_targets.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// The bookmarks of the sources, one source after the other, without those whose page is gone.
void copy_bookmarks(QPDF& output, const std::vector<SourcePdf*>& sources, const LinkTargets& targets);

}  // namespace lumora::pdf_ops
