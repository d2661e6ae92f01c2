#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "document/page_geometry.h"
#include "layout/model/blocks.h"
#include "store/records.h"

namespace lumora::document {

struct RunningLine {
    std::string text;
    std::optional<std::size_t> number_at;  // offset in `text` where the number of the page belongs
    std::uint32_t font_size = 24;          // half-points
    bool bold = false;
    bool italic = false;
    layout::Alignment place = layout::Alignment::Left;
};

// What stands in the margin of every page. Lines of one row stand in it from left to right.
struct RunningText {
    std::vector<std::vector<RunningLine>> header, footer;    // rows, top down
    std::uint32_t header_distance = 0, footer_distance = 0;  // from the edge of the paper, in twips
    bool on_first_page = true;
    std::uint32_t first_number = 1;  // that the first page counts as
    std::size_t page_count = 0;      // an annex after them may have none
    std::vector<std::size_t> parts;  // pages where another part begins and counts from 1 again
};

// Takes out of the pages what stands in the margin of all of them, or of all but the first: the
// name of a journal, "Trang 2/15", a lone number that rises with the pages. Of a single page, what stands
// apart with the number of the page, or in small print at the foot. It becomes the document's header and
// footer, as printed but for the number of the page. What may belong to the pages themselves stays there:
// letterheads, signatures, the numbers of receipts.
[[nodiscard]] RunningText take_running_text(std::span<Page> pages, std::span<const PageGeometry> geometry);

}  // namespace lumora::document
