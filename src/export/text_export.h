#pragma once

#include <filesystem>
#include <span>

#include "base/result.h"
#include "store/records.h"

namespace lumora {

// Writes lines and tables of the pages, in their order, as plain text (UTF-8, "\n").
[[nodiscard]] Result<> export_plain_text(std::span<const Page> pages, const std::filesystem::path& path);

}  // namespace lumora
