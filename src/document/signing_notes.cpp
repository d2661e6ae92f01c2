#include "document/signing_notes.h"

#include <algorithm>
#include <vector>

#include "store/line_flags.h"
#include "wording/official_text.h"

namespace lumora::document {
namespace {

// Where the letterhead begins, or the text of a page without any.
float top_of_text(const Page& page) {
    constexpr float usual = 0.07f;  // of the page's height
    float top = usual * static_cast<float>(page.height);
    for (const Line& line : page.lines)
        if (detect_national_header(wording::make_text_facts(line.text))) return polygon_box(line.polygon).y0;
    return top;
}

// Whether the line of a note goes on in another one.
bool are_close(const Box& note, const Box& other) {
    const float reach = 1.5f * std::min(note.height(), other.height());
    return other.y0 < note.y1 + reach && other.y1 > note.y0 - reach && other.x0 < note.x1 + reach &&
           other.x1 > note.x0 - reach;
}

}  // namespace

void lift_signing_notes(Page& page) {
    const float top = top_of_text(page);
    std::vector<Line*> above;
    for (Line& line : page.lines)
        if (const Box box = polygon_box(line.polygon); box.y1 < top + 0.3f * box.height())
            above.push_back(&line);
    std::vector<Box> notes;
    const auto take = [&](auto belongs) {
        const auto begin =
            std::ranges::partition(above, [&](const Line* line) { return !belongs(*line); }).begin();
        for (auto line = begin; line != above.end(); ++line) {
            notes.push_back(polygon_box((*line)->polygon));
            add_flag(**line, flag::stamp);
        }
        const bool any = begin != above.end();
        above.erase(begin, above.end());
        return any;
    };
    if (!take([](const Line& line) { return wording::is_signing_note(wording::make_text_facts(line.text)); }))
        return;
    while (take([&](const Line& line) {
        return std::ranges::any_of(
            notes, [&](const Box& note) { return are_close(note, polygon_box(line.polygon)); });
    })) {
    }
    Box whole = notes.front();
    for (const Box& note : notes) whole = united(whole, note);
    for (LayoutRegion& region : page.layout_regions)
        if (const Box box = polygon_box(region.polygon);
            (region.role == LayoutRole::Figure || region.role == LayoutRole::Seal) && box.center().y < top)
            region.label = std::string(stamp_label);
    page.layout_regions.push_back({"", std::string(stamp_label), LayoutRole::Seal, box_polygon(whole), 1});
}

}  // namespace lumora::document
