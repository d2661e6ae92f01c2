#pragma once

#include <functional>
#include <string>

#include "pdf_ops/joining/link_targets.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// What a bookmark with this title may tell.
using CoverTitle = std::function<std::string(const std::string& title)>;

// The bookmarks of the sources, one source after the other, without those whose page is gone.
void copy_bookmarks(QPDF& output, const std::vector<SourcePdf*>& sources, const LinkTargets& targets,
                    const CoverTitle& cover);

}  // namespace lumora::pdf_ops
