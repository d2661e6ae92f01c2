#pragma once

#include <filesystem>
#include <string>

#include "base/result.h"
#include "base/task.h"
#include "pdf_ops/clean/sheet_plan.h"
#include "store/page_source.h"

namespace lumora::pdf_ops {

// One page, moved onto a new sheet, as a PDF: it keeps its text and its pictures as they are packed. `cover`
// is the file of a picture of the whole sheet, which then is all that one sees; empty: none.
[[nodiscard]] Result<std::string> build_cleaned_page(const PageSource& source, const SheetPlan& plan,
                                                     const std::filesystem::path& cover, const Task& task);

}  // namespace lumora::pdf_ops
