#include "store/line_flags.h"

#include <algorithm>

#include "store/hand_work.h"

namespace lumora {

bool has_flag(const Line& line, std::string_view name) {
    return std::ranges::find(line.flags, name) != line.flags.end();
}

void add_flag(Line& line, std::string_view name) {
    if (!has_flag(line, name)) line.flags.emplace_back(name);
}

void remove_flag(Line& line, std::string_view name) {
    std::erase(line.flags, name);
}

bool line_needs_review(const Line& line, float threshold) {
    if (line.status == TextStatus::Edited) return false;
    for (const auto doubt :
         {flag::word_spans_stale, flag::confidence_partial, flag::ocr_reread_kept_previous})
        if (has_flag(line, doubt)) return true;
    // Without any confidence the score is 0 and says nothing.
    const bool score_is_low = !has_flag(line, flag::confidence_unavailable) && line.score < threshold;
    return score_is_low || has_flag(line, flag::low_confidence);
}

bool has_corrections(const Page& page) {
    const auto edited = [](const auto& item) { return item.status == TextStatus::Edited; };
    return page.table_structure_edited || has_hand_work(page) || std::ranges::any_of(page.lines, edited) ||
           std::ranges::any_of(page.tables,
                               [&](const Table& table) { return std::ranges::any_of(table.cells, edited); });
}

}  // namespace lumora
