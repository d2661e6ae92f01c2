#pragma once

#include <filesystem>
#include <span>

#include "base/export_progress.h"
#include "base/result.h"
#include "store/records.h"

namespace lumora {

// Writes lines and tables of the pages as plain text (UTF-8, "\n"), in reading order.
[[nodiscard]] Result<> export_plain_text(std::span<const Page> pages, const std::filesystem::path& path,
                                         const ExportProgress& progress = {});

}  // namespace lumora
