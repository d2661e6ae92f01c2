#include <algorithm>
#include <cmath>
#include <string>

#include "base/text.h"
#include "layout/lines/line_view.h"
#include "layout/model/page_zones.h"
#include "layout/regions/refine_groups.h"
#include "wording/official_text.h"

namespace lumora::layout {
namespace {

void set_class(BlockGroup& group, std::string_view label, LayoutRole role) {
    group.label = label;
    group.role = role;
}

}  // namespace

void classify_block_group(const RefineInput& input, BlockGroup& group) {
    const float width = input.page_width, height = input.page_height;
    const Box& box = group.box;
    const float box_width = box.width();
    const std::size_t lines = group.blocks.size();
    if (lines <= 2 && box.y0 > 0.9f * height) return set_class(group, "footer", LayoutRole::Footer);
    if (lines <= 2 && box.y1 < 0.08f * height) return set_class(group, "header", LayoutRole::Header);

    std::vector<std::string_view> texts;
    float width_sum = 0;
    for (const std::size_t block : group.blocks) {
        texts.push_back(input.blocks[block].text);
        width_sum += input.blocks[block].box.width();
    }
    const std::string joined = join(texts, " ");
    const TextFacts text = make_text_facts(joined);
    const bool centred =
        std::fabs(box.center().x - 0.5f * width) <= 0.12f * width && box_width <= 0.78f * width;
    // Centred below the letterhead a body is the one that decides, not the one that writes.
    const bool writes = surely_names_office(text) && !(centred && !in_head(box.y0, height));
    if (in_letterhead(box.y0, height) && box_width < 0.62f * width && (writes || is_letterhead(text)))
        return set_class(group, "header", LayoutRole::Header);

    if (lines >= 3 && text.has_lower && width_sum / static_cast<float>(lines) > 0.5f * width)
        return set_class(group, "text", LayoutRole::Paragraph);

    if (lines <= 3 && centred && text.all_capitals) {
        if (!opens_section(text) && group.role == LayoutRole::Title)
            return set_class(group, "doc_title", LayoutRole::Title);
        return set_class(group, "paragraph_title", LayoutRole::Heading);
    }
    const bool titled = group.role == LayoutRole::Title || group.role == LayoutRole::Heading;
    if (titled && text.has_lower && lines != 1) set_class(group, "text", LayoutRole::Paragraph);
}

}  // namespace lumora::layout
