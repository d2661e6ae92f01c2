#pragma once

#include <filesystem>
#include <span>

#include "base/export_progress.h"
#include "base/result.h"
#include "store/records.h"

namespace lumora {

// Writes the document's record with `pages` in the place of its own pages. Their lines come in
// reading order.
[[nodiscard]] Result<> export_json(const Document& document, std::span<const Page> pages,
                                   const std::filesystem::path& path, const ExportProgress& progress = {});

}  // namespace lumora
