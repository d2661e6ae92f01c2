#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "jobs/start_job.h"
#include "store/records.h"

namespace lumora::command {

// Everything that a run over pages of a stored document works with.
struct OcrJobRequest {
    CommandContext& context;
    std::vector<std::uint64_t> pages;     // from 0, in the order to process
    std::vector<std::uint64_t> versions;  // of their records when the user asked for the run
    std::filesystem::path source_path;
    std::string doc_id;
    DocumentOptions options;
    std::map<std::uint64_t, std::int32_t> rotation_overrides;  // clockwise degrees
    float user_skew_angle = 0;
};

// Recognises the pages, several side by side, and stores each with its picture. True when
// every page was finished: none failed and nobody cancelled. Fails when it could not begin.
//
// Progress counts the pages in their order: `done` grows when a page and all before it are
// through. A cancelled run leaves the pages it has begun as they were. A page that fails gets its
// message as `error`, which the registry hears as well; one that was recognised earlier stays "done" and
// keeps its texts.
[[nodiscard]] Result<bool> run_document_command(const OcrJobRequest& request, const RunningJob& job);

}  // namespace lumora::command
