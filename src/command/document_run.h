#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "jobs/job_registry.h"
#include "postprocess/text_cleaner.h"
#include "render/pdf_reader.h"
#include "store/project_store.h"

namespace lumora::command {

// Everything that a run over pages of a stored document works with.
struct OcrJobRequest {
    std::vector<std::uint64_t> pages;  // from 0, in the order to process
    std::filesystem::path source_path;
    std::string doc_id;
    std::string job_id;
    DocumentOptions options;
    std::shared_ptr<ProjectStore> store;
    PdfReader& pdf;
    CancelFlag cancel;
    std::map<std::uint64_t, std::int32_t> rotation_overrides;  // clockwise degrees
    std::shared_ptr<JobRegistry> jobs;
    CleanerPatterns cleaner_patterns;
    float user_skew_angle = 0;
};

// Recognises the pages, several side by side, and stores each with its picture. True when
// every page was finished: none failed and nobody cancelled. Fails when it could not begin.
//
// Progress counts the pages in their order: `done` grows when a page and all before it are
// through. A cancelled run finishes the pages it has begun. A page that fails gets its
// message as `error`, which the registry hears as well; one that was recognised earlier stays "done" and
// keeps its texts.
[[nodiscard]] Result<bool> run_document_command(const OcrJobRequest& request);

}  // namespace lumora::command
