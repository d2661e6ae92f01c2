#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <vector>

#include "base/result.h"
#include "base/task.h"
#include "store/page_source.h"

// What the PDF reader doesn't tell of pages.
namespace lumora::pdf_ops {

// The resolution in which a page of a PDF was scanned; 0 when it has no pictures.
[[nodiscard]] Result<float> read_scan_dpi(const PageSource& source, const Task& task);

// Points for each unit of the coordinates of these pages: nearly always 1.
[[nodiscard]] Result<std::vector<float>> read_page_units(const std::filesystem::path& pdf,
                                                         std::span<const std::uint64_t> pages);

}  // namespace lumora::pdf_ops
