#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "pdf_ops/redaction/sensitive_data.h"
#include "preprocess/transform.h"
#include "render/pdf_reader.h"
#include "store/page_slots.h"
#include "store/records.h"

namespace lumora::pdf_ops {

// Personal data on a page that a user arranged.
struct SensitiveDetection {
    std::string text;
    std::uint64_t page = 0;     // position in the list that was scanned; pages move,
    std::uint64_t slot_id = 0;  // so go by this one later
    // On the page as shown. Empty at its corner for what the crop hides and for bookmarks that lead to
    // the page: the area that comes of it makes the page a picture, without which the data would stay in
    // the file.
    NormRect rect;
    bool selected = true;  // to be covered
    SensitiveCategory category = SensitiveCategory::IdNumber;
};

// A page as it was recognised before and corrected since: its text leaves the program in other files.
struct StoredReading {
    Page page;
    preprocess::ImageSize photograph;  // see PageWay
};
using FindReading = std::function<std::optional<StoredReading>(const PageSource&)>;

// Reads the text of PDF pages, their form fields and comments, and recognises the pictures of all pages
// that may show more. Fails when any page cannot be read: never take that for "nothing found".
// Once `cancel` is true it stops, also within a page. `progress` hears after each page how many are done.
[[nodiscard]] Result<std::vector<SensitiveDetection>> scan_page_for_sensitive_info(
    PdfReader& pdf, const std::vector<PageSlot>& slots, const FindReading& find_reading = {},
    const std::atomic<bool>* cancel = nullptr, const std::function<void(std::size_t done)>& progress = {});

// `id`: see PageDocument::take_overlay_id.
[[nodiscard]] RedactionArea make_redaction_area(const SensitiveDetection& detection, std::uint64_t id,
                                                RedactionStyle style = RedactionStyle::Black);

}  // namespace lumora::pdf_ops
