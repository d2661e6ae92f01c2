#pragma once

#include <span>
#include <string>
#include <vector>

#include "jobs/command_context.h"
#include "pdf_ops/pages/recognized_places.h"
#include "store/records.h"

namespace lumora::command {

// Of the raw picture, for pages whose places can't be told without it; else empty.
[[nodiscard]] preprocess::ImageSize photograph_size(const CommandContext& context,
                                                    const std::string& project_id, std::uint64_t index,
                                                    const Page& page);

// What is covered of a recognised page, wherever it came from. `project_id`: where `page` is stored.
[[nodiscard]] std::vector<pdf_ops::CoveredArea> find_covered_areas(const CommandContext& context,
                                                                   const std::string& project_id,
                                                                   const PageSlot& slot, const Page& page);

// Takes every word out of a page that a covered area touches, wherever the page says it: in lines,
// cells and their records. A line or cell goes whole where it isn't known which words lie under it.
void leave_out_covered_text(Page& page, std::span<const pdf_ops::CoveredArea> areas);

}  // namespace lumora::command
