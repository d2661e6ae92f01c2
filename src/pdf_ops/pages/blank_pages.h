#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/guarded.h"
#include "base/image.h"
#include "base/result.h"
#include "jobs/command_context.h"
#include "preprocess/blank_page.h"
#include "store/page_slots.h"

namespace lumora::pdf_ops {

// The share of ink from which a scanned page has content. It grows with the sensitivity that a user chose for
// finding blank pages, 0.5 to 2.
inline constexpr float blank_ink = 0.002f;

struct BlankPageCandidate {
    std::size_t page_index = 0;  // in the list examined
    preprocess::BlankPageAnalysis analysis;
    RgbImage thumbnail;  // as shown, at most 140 pixels on the longer side
};

struct BlankScanResult {
    std::vector<BlankPageCandidate> candidates;
    std::vector<bool> is_blank;   // one a page
    std::vector<PageSlot> slots;  // as they were examined
};

// None when the page is not blank. Text, signatures and covered areas that a user put on a page
// are content; such a page is not even read. A page with a single row of letters is not blank.
[[nodiscard]] Result<std::optional<BlankPageCandidate>> detect_blank_page_slot(PdfReader& pdf,
                                                                               const PageSlot& slot,
                                                                               std::size_t page_index,
                                                                               float sensitivity = 1);

// Fails when any page can't be read, or when cancelled. `progress` hears how many pages are done.
[[nodiscard]] Result<BlankScanResult> detect_blank_pages(
    PdfReader& pdf, std::vector<PageSlot> slots, const Task& task = {},
    const std::function<void(std::size_t done)>& progress = {}, float sensitivity = 1);

struct BlankScanJob {
    std::string id;  // in the context's registry of jobs
    // Filled before the job ends, unless it is cancelled.
    std::shared_ptr<Guarded<std::optional<Result<BlankScanResult>>>> result;
};

[[nodiscard]] Result<BlankScanJob> start_blank_page_detection_job(CommandContext& context,
                                                                  std::vector<PageSlot> slots);

// The part of a scanned page inside its dark borders; none when it has none. Neither the
// slot's crop nor its turns count.
[[nodiscard]] Result<std::optional<SourceRect>> detect_page_slot_margins(PdfReader& pdf,
                                                                         const PageSlot& slot);

}  // namespace lumora::pdf_ops
