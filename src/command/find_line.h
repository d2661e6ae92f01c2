#pragma once

#include <fmt/format.h>

#include <algorithm>
#include <string_view>

#include "base/result.h"
#include "store/records.h"

namespace lumora::command {

// Points into the page.
[[nodiscard]] inline Result<Line*> find_line(Page& page, std::string_view id) {
    const auto line = std::ranges::find(page.lines, id, &Line::id);
    if (line == page.lines.end())
        return fail(fmt::format("Không tìm thấy dòng {} trong trang {}", id, page.index));
    return &*line;
}

}  // namespace lumora::command
