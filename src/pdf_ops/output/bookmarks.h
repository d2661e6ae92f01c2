#pragma once

#include <span>
#include <string>

#include "pdf_ops/output/link_targets.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// The bookmarks of the sources, one source after the other, without those whose page is gone. `covered`:
// what redactions cover, in the words of their labels; with any, titles tell no personal data.
void copy_bookmarks(QPDF& output, const std::vector<SourcePdf*>& sources, const LinkTargets& targets,
                    std::span<const std::string> covered);

}  // namespace lumora::pdf_ops
