#include "layout/lines/standalone_line.h"

#include <algorithm>
#include <cmath>

#include "base/phrases.h"
#include "layout/model/page_zones.h"
#include "wording/official_text.h"
#include "wording/sentence.h"

namespace lumora::layout {
bool is_date_line(const LineView& line, float page_width) {
    if (!names_date(line)) return false;
    const Box& box = line.box;
    return box.x0 > 0.4f * page_width && box.x1 > 0.75f * page_width && box.width() < 0.55f * page_width;
}

bool is_standalone_heading_line(const LineView& line, const LineView* next, float page_width) {
    if (line.text.empty()) return false;
    if (wording::breaks_off(line.text) || (next && next->begins_lower)) return false;

    const float width = line.box.width();
    const float right_margin = page_width - line.box.x1;
    const bool centered = 0.7f * page_width > width && is_centered(line.center_x(), page_width) &&
                          line.box.x0 > 0.14f * page_width && right_margin > 0.14f * page_width;
    if (!centered) return false;

    if (is_heading_phrase(line, next)) return true;
    const bool in_brackets = line.text.starts_with('(') && line.text.ends_with(')') && line.words <= 22;
    if (in_brackets && std::fabs(line.box.x0 - right_margin) < 0.09f * page_width) return true;
    if (line.all_capitals && width < 0.65f * page_width) return true;
    return line.words < 9 && width < 0.5f * page_width && line.begins_capital;
}

bool is_section_heading(const TextFacts& text, std::optional<LayoutRole> role) {
    if ((role == LayoutRole::Title || role == LayoutRole::Heading) && text.words <= 20) return true;
    if (text.words <= 18 && opens_section(text)) return true;
    return text.words <= 14 && text.all_capitals && !ends_with_any(text.text, {".", ","});
}

}  // namespace lumora::layout
