#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "command/ocr_job.h"
#include "gui/state/history.h"

namespace lumora::gui {

// What recognition is to do, from the menu "Tiền xử lý OCR:".
struct OcrSwitches {
    bool detect_tables = true;
    bool detect_layout = true;
    bool remove_red_seal = true;
    bool destripe = true;
    bool adaptive_binarize = false;
    bool operator==(const OcrSwitches&) const = default;
};

// Pages of one project, to be recognised in this order.
struct OcrPageJob {
    std::string project_id;
    command::OcrJobOptions options;  // with the pages
    [[nodiscard]] const std::vector<std::uint64_t>& pages() const { return *options.pages; }
};

// What the user asked to be recognised: one job after the other.
struct OcrRun {
    std::deque<OcrPageJob> queue;
    std::optional<OcrPageJob> job;  // the running one
    std::string job_id;
    std::size_t pages_seen = 0;  // of the running job: these have ended
    std::uint64_t total = 0;
    std::uint64_t done = 0;
    std::uint64_t failed = 0;
    std::string error;  // why a job could not work at all
    bool stop_requested = false;
    std::optional<PageRef> page_in_progress;
    std::shared_ptr<const Page> corrected;  // what the user had made of the only page
    std::uint64_t document_id = 0;          // that it was started in

    [[nodiscard]] bool running() const { return job.has_value(); }
    [[nodiscard]] float progress() const {
        return total ? static_cast<float>(done + failed) / static_cast<float>(total) : 0;
    }
};

}  // namespace lumora::gui
