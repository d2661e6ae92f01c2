#include <algorithm>
#include <cmath>
#include <string>

#include "base/phrases.h"
#include "base/text.h"
#include "layout/regions/refine_groups.h"
#include "layout/wording/heading_text.h"

namespace lumora::layout {
namespace {

bool is_official_header(std::string_view upper) {
    return contains_any(upper, {"CỘNG HÒA", "CỘNG HOA", "ĐỘC LẬP"}) ||
           starts_with_any(upper, {"SỐ:", "V/V"}) || (upper.contains("NGÀY") && upper.contains("THÁNG"));
}

bool names_a_body(std::string_view upper) {
    return contains_any(upper, {"CÔNG TY", "ỦY BAN"});
}

void set_class(BlockGroup& group, std::string_view label, LayoutRole role) {
    group.label = label;
    group.role = role;
}

}  // namespace

void classify_block_group(const RefineInput& input, BlockGroup& group) {
    const float width = input.page_width, height = input.page_height;
    const Box& box = group.box;
    const float box_width = std::fmax(box.width(), 0.0f);
    const std::size_t lines = group.blocks.size();
    if (lines <= 2 && box.y0 > 0.9f * height) return set_class(group, "footer", LayoutRole::Footer);
    if (lines <= 2 && box.y1 < 0.08f * height) return set_class(group, "header", LayoutRole::Header);

    std::vector<std::string_view> texts;
    float width_sum = 0;
    for (const std::size_t block : group.blocks) {
        texts.push_back(input.blocks[block].text);
        width_sum += std::fmax(input.blocks[block].box.width(), 0.0f);
    }
    const std::string joined = join(texts, " ");
    const TextFacts text = make_text_facts(joined);
    const bool centred =
        std::fabs(box.center().x - 0.5f * width) <= 0.12f * width && box_width <= 0.78f * width;
    // Centred below the letterhead a body is the one that decides, not the one that writes.
    const bool writes = names_a_body(text.upper) && !(centred && box.y0 > 0.16f * height);
    if (box.y0 < 0.28f * height && box_width < 0.62f * width && (writes || is_official_header(text.upper)))
        return set_class(group, "header", LayoutRole::Header);

    if (lines >= 3 && text.has_lower && width_sum / static_cast<float>(lines) > 0.5f * width)
        return set_class(group, "text", LayoutRole::Paragraph);

    if (lines <= 3 && centred && text.all_capitals) {
        if (!opens_section(text.upper) && group.role == LayoutRole::Title)
            return set_class(group, "doc_title", LayoutRole::Title);
        return set_class(group, "paragraph_title", LayoutRole::Heading);
    }
    const bool titled = group.role == LayoutRole::Title || group.role == LayoutRole::Heading;
    if (titled && text.has_lower && lines != 1) set_class(group, "text", LayoutRole::Paragraph);
}

}  // namespace lumora::layout
