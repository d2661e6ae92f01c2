#include "store/hand_work.h"

#include <algorithm>

#include "store/line_flags.h"

namespace lumora {
namespace {

constexpr std::string_view hand_work_flag = "by_hand";

}  // namespace

void mark_hand_work(Line& line) {
    add_flag(line, hand_work_flag);
}

void remove_line_by_hand(Page& page, std::string_view line_id) {
    auto next = std::ranges::find(page.lines, line_id, &Line::id);
    if (next == page.lines.end()) return;
    next = page.lines.erase(next);
    if (next == page.lines.end() && !page.lines.empty()) --next;
    if (next != page.lines.end()) mark_hand_work(*next);
}

bool has_hand_work(const Page& page) {
    return std::ranges::any_of(page.lines, [](const Line& line) { return has_flag(line, hand_work_flag); });
}

}  // namespace lumora
