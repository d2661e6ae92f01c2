#include "document/text_area.h"

#include <cmath>
#include <limits>
#include <map>

#include "base/numbers.h"
#include "document/line_starts.h"
#include "document/page_entries.h"
#include "document/print/line_room.h"
#include "document/print/type_width.h"
#include "wording/leader_line.h"

namespace lumora::document {
namespace {

using layout::Alignment;
using layout::ParagraphBlock;
using Paper = std::pair<std::uint32_t, std::uint32_t>;

// Rows of dots are spaced freely, so that their lines say nothing of the text's width.
template <typename Visit>
void for_each_paragraph(layout::SynthesizedPage& page, Visit visit) {
    for (layout::PageBlock& block : page.blocks)
        if (auto* entry = std::get_if<layout::ParagraphEntry>(&block);
            entry && entry->paragraph.tabs.empty() && wording::find_blanks(entry->paragraph.text).empty())
            visit(entry->paragraph);
}

// In twips.
struct PlacedLine {
    float start = 0;
    float width = 0;
    float first_word = 0;
    std::size_t characters = 0;
};

std::vector<PlacedLine> place_lines(const ParagraphBlock& p, const PrintSizes& print) {
    const float em = static_cast<float>(p.font_size) * 10;
    const LineStarts starts = line_starts(p);
    std::vector<PlacedLine> lines;
    for (const PrintSizes::SetLine& line : print.lines_of(p.box))
        lines.push_back({static_cast<float>(lines.empty() ? starts.first : starts.others), line.width * em,
                         line.first_word * em, line.characters});
    return lines;
}

void add_rooms(const ParagraphBlock& p, const PrintSizes& print, std::vector<LineRoom>& rooms) {
    if (p.alignment == Alignment::Center || p.alignment == Alignment::Right) return;
    const std::vector<PlacedLine> lines = place_lines(p, print);
    const float blank = static_cast<float>(p.font_size) * 10 * blank_width_in_ems;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const float end = lines[i].start + lines[i].width;
        rooms.push_back({end, i + 1 < lines.size() ? end + blank + lines[i + 1].first_word
                                                   : std::numeric_limits<float>::infinity()});
    }
}

// People set a paragraph a little closer when its last word would not fit.
void narrow_letters(ParagraphBlock& p, const PrintSizes& print, float text_width) {
    constexpr float most = 0.08f, step = 2;  // twips, as word processors offer them
    constexpr float surely = 0.985f;         // a centred line has nothing before or after it that could give
    if (p.alignment == Alignment::Center) text_width *= surely;
    float excess = 0;
    for (const PlacedLine& line : place_lines(p, print)) {
        const float over = line.start + line.width - text_width;
        if (over > most * text_width) return;
        excess = std::max(excess, over / static_cast<float>(std::max<std::size_t>(line.characters, 1)));
    }
    p.letter_spacing = -to_integer<std::int64_t>(std::ceil(excess / step) * step);
}

// Dots that lead to the margin still do when it moves.
void move_margin_tabs(layout::SynthesizedPage& page, float from, float to) {
    constexpr float near = 150;
    layout::for_each_block(page.blocks, [&](layout::PageBlock& block) {
        auto* entry = std::get_if<layout::ParagraphEntry>(&block);
        if (!entry) return;
        for (layout::Tab& tab : entry->paragraph.tabs)
            if (tab.at_end && std::abs(static_cast<float>(tab.position) - from) < near)
                tab.position = to_integer<std::uint64_t>(to);
    });
}

}  // namespace

void fit_text_width(std::span<layout::SynthesizedPage> pages, std::span<const PrintSizes> print,
                    std::span<PageGeometry> geometry) {
    constexpr std::size_t enough_lines = 6;
    constexpr std::int32_t least_margin = 284;  // half a centimetre
    const auto paper_of = [&](std::size_t i) { return Paper(geometry[i].width, geometry[i].height); };
    std::map<Paper, std::vector<LineRoom>> rooms;
    for (std::size_t i = 0; i < geometry.size(); ++i)
        for_each_paragraph(pages[i],
                           [&](const ParagraphBlock& p) { add_rooms(p, print[i], rooms[paper_of(i)]); });
    for (std::size_t i = 0; i < geometry.size(); ++i) {
        const auto current = static_cast<float>(text_width(geometry[i].width, geometry[i].margins));
        const std::vector<LineRoom>& lines = rooms[paper_of(i)];
        const float wanted =
            lines.size() < enough_lines ? current : find_common_width(lines, current).value_or(current);
        if (auto& margins = geometry[i].margins)
            margins->right = std::max(margins->right + to_integer<std::int32_t>(std::round(current - wanted)),
                                      least_margin);
        for_each_paragraph(pages[i], [&](ParagraphBlock& p) { narrow_letters(p, print[i], wanted); });
        move_margin_tabs(pages[i], current, wanted);
    }
}

}  // namespace lumora::document
