#include "layout/lines/standalone_line.h"

#include "base/phrases.h"
#include "layout/model/page_zones.h"
#include "wording/official_text.h"
#include "wording/sentence.h"

namespace lumora::layout {
bool is_date_line(const LineView& line, float page_width) {
    const Box& box = line.box;
    return names_date(line) && box.x0 > 0.35f * page_width && box.x1 > 0.75f * page_width &&
           box.width() < 0.55f * page_width;
}

bool is_standalone_heading_line(const LineView& line, const LineView* next, float page_width) {
    if (line.text.empty()) return false;
    if (wording::breaks_off(line.text) || (next && next->begins_lower)) return false;

    const float width = line.box.width();
    if (width >= 0.7f * page_width || !is_centered(line.center_x(), page_width)) return false;

    const bool in_brackets = line.text.starts_with('(') && line.text.ends_with(')');
    return is_heading_phrase(line, next) || in_brackets || line.all_capitals ||
           (line.words < 9 && width < 0.5f * page_width && line.begins_capital);
}

bool is_section_heading(const TextFacts& text, std::optional<LayoutRole> role) {
    if ((role == LayoutRole::Title || role == LayoutRole::Heading) && text.words <= 20) return true;
    if (text.words <= 18 && opens_section(text)) return true;
    return text.words <= 14 && text.all_capitals && !ends_with_any(text.text, {".", ","});
}

}  // namespace lumora::layout
