#pragma once

#include <filesystem>
#include <string>

#include "base/result.h"
#include "jobs/command_context.h"
#include "store/page_slots.h"
#include "store/records.h"

namespace lumora::command {

struct ExportRequest {
    Document document;      // the project of the arranged document's source
    PageDocument arranged;  // without pages: all finished ones of the project
    std::string format;     // see command/export.h, as for the path
    std::filesystem::path path;
};

// Writes recognised pages on another thread and gives the job's id at once; see start_job. Word files of
// an arranged document hold all its pages: export_docx_via_word_session(). The snapshot counts the
// pages and names the file written as `output`. Cancelled, or after a failure,
// the target is as it was.
[[nodiscard]] Result<std::string> start_export_job(CommandContext& context, ExportRequest request);

}  // namespace lumora::command
