#pragma once

#include <filesystem>
#include <span>

#include "base/export_progress.h"
#include "base/result.h"
#include "store/records.h"

namespace lumora {

// Writes a workbook: a sheet with the text of all pages in reading order, then one for each table. Every
// value is text, also what looks like a number: 12.500,00 must not change.
[[nodiscard]] Result<> export_xlsx(std::span<const Page> pages, const std::filesystem::path& path,
                                   const ExportProgress& progress = {});

}  // namespace lumora
