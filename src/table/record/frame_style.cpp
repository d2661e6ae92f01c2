#include "table/record/frame_style.h"

#include <utility>

namespace lumora::table {
namespace {

// In the order in which they are looked for.
constexpr std::pair<FrameStyle, std::string_view> attributes[] = {
    {FrameStyle::Box, "data-frame=\"box\""},
    {FrameStyle::HalfBordered, "data-frame=\"half-bordered\""},
    {FrameStyle::Borderless, "data-frame=\"borderless\""},
};

std::string opening_tag(std::string_view attribute) {
    return std::string("<table ").append(attribute).append(">");
}

}  // namespace

std::string set_table_frame_attribute(std::string_view html, FrameStyle style) {
    constexpr std::string_view plain_tag = "<table>", tag_with_attributes = "<table ";
    std::string_view attribute;
    for (const auto& [value, text] : attributes)
        if (value == style) attribute = text;
    if (attribute.empty()) return std::string(html);

    if (html.starts_with(plain_tag)) return opening_tag(attribute).append(html.substr(plain_tag.size()));
    if (html.starts_with(tag_with_attributes)) {
        if (html.find("data-frame=") != html.npos) return std::string(html);
        return std::string(tag_with_attributes)
            .append(attribute)
            .append(" ")
            .append(html.substr(tag_with_attributes.size()));
    }
    return opening_tag(attribute).append(html).append("</table>");
}

FrameStyle parse_frame_style(std::string_view html) {
    for (const auto& [style, text] : attributes)
        if (html.find(text) != html.npos) return style;
    return FrameStyle::None;
}

bool has_box_or_borderless_frame(const Table& table) {
    if (table.id.find(borderless_id_mark) != table.id.npos) return true;
    const FrameStyle style = parse_frame_style(table.html);
    return style == FrameStyle::Box || style == FrameStyle::Borderless;
}

}  // namespace lumora::table
