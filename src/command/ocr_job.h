#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "jobs/command_context.h"
#include "store/records.h"

namespace lumora::command {

struct OcrJobOptions {
    std::optional<std::vector<std::uint64_t>> pages;           // from 0; none: all pages
    std::optional<DocumentOptions> options;                    // none: those of the document
    float user_skew_angle = 0;                                 // degrees, for every page; 0: none
    std::map<std::uint64_t, std::int32_t> rotation_overrides;  // page → clockwise degrees, not to be guessed
};

// Refuses a resolution outside 36 to 600.
[[nodiscard]] Result<> check_ocr_dpi(float dpi);

// Begins to load what recognition needs, for a process that opens a document, reads it and ends: it keeps
// all its memory until then.
void prepare_ocr(CommandContext& context, const std::filesystem::path& source);

// Starts to recognise pages of a stored document and gives the job's id at once. Follow it
// with context.jobs->get_job_snapshot(id) until the status is no longer Running.
//
// The options become those of the document. A page that fails keeps its message in its
// record and does not stop the others; the job then ends as Failed.
[[nodiscard]] Result<std::string> start_ocr_job(CommandContext& context, std::string_view document_id,
                                                OcrJobOptions job = {});

}  // namespace lumora::command
