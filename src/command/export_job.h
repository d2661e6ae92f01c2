#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/result.h"
#include "jobs/command_context.h"
#include "store/page_source.h"
#include "store/records.h"

namespace lumora::command {

struct ExportRequest {
    Document document;
    std::vector<PageSource> places;  // the pages as the user arranged them; empty: all finished ones
    std::string format;              // see command/export.h, as for the path
    std::filesystem::path path;
};

// Writes recognised pages on another thread and gives the job's id at once; see start_job. The
// snapshot counts the pages and names the file written as `output`. Cancelled, or after a failure,
// the target is as it was.
[[nodiscard]] Result<std::string> start_export_job(CommandContext& context, ExportRequest request);

}  // namespace lumora::command
