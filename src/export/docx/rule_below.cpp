#include "export/docx/rule_below.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "document/print/type_width.h"
#include "export/docx/typeset/paragraph.h"

namespace lumora::docx {
namespace {

using namespace document;

struct DrawnRule {
    Box box;
    float text_center = 0;  // of the line above
};

std::optional<DrawnRule> find_rule_under(const Box& paragraph, const Page& page) {
    std::optional<DrawnRule> rule;
    float last_center = 0;
    for (const Line& line : page.lines) {
        const Point center = polygon_center(line.polygon);
        if (!paragraph.contains(center)) continue;
        last_center = std::max(last_center, center.y);
        if (line.rule_below) rule = {*line.rule_below, center.y};
    }
    // Joined to the paragraph, a line may follow that stands below the rule.
    return rule && rule->box.y0 > last_center ? rule : std::nullopt;
}

// A rule that runs through the tails of the letters from end to end.
bool is_underline(const DrawnRule& rule, const layout::ParagraphBlock& block) {
    return block.line_count == 1 && rule.box.y0 < block.box.y1 && rule.box.width() > 0.9f * block.box.width();
}

}  // namespace

std::optional<Paragraph> take_rule_below(const Page& page, const layout::ParagraphBlock& block,
                                         std::uint32_t text_width, float twips_a_pixel, Paragraph& text) {
    const auto drawn = find_rule_under(block.box, page);
    if (!drawn) return std::nullopt;
    if (is_underline(*drawn, block)) {
        for (Run& run : text.runs) run.style.underline = true;
        return std::nullopt;
    }
    if (text.align != Align::Center || !text.spacing) return std::nullopt;

    constexpr std::uint32_t weight = 6;  // eighths of a point
    Paragraph rule = spacer_paragraph(0);
    rule.rule_above = Border{"single", weight, "000000"};
    const std::int32_t own_height = rule.spacing->line + static_cast<std::int32_t>(weight) * 20 / 8;
    const float half_line =
        single_line_height(block.font_size) * static_cast<float>(block.line_spacing) / 240 / 2;
    const float below_text = (drawn->box.center().y - drawn->text_center) * twips_a_pixel - half_line;
    const std::int32_t room = std::max(text.spacing->after - own_height, 0);
    // Where the gap had to shrink, the rule still stands nearer to its own text.
    const std::int32_t above = clamp_to(to_integer<std::int32_t>(std::round(below_text)), 0, room / 3);
    text.spacing->after = above;
    rule.spacing->after = room - above;
    rule.keep_with_next = std::exchange(text.keep_with_next, true);

    // On the middle of the text, which may stand a little aside of where it stood on paper.
    const std::int32_t left = text.indent ? text.indent->left : 0;
    const std::int32_t free = static_cast<std::int32_t>(text_width) - left -
                              to_integer<std::int32_t>(drawn->box.width() * twips_a_pixel);
    const std::int32_t side = std::max(free / 2, 0);
    rule.indent = Indent{.left = left + side, .right = side};
    return rule;
}

}  // namespace lumora::docx
