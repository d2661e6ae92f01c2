#include "table/record/frame_style.h"

#include <gtest/gtest.h>

namespace lumora::table {
namespace {

TEST(FrameStyle, WritesTheAttributeIntoTheOpeningTag) {
    const std::pair<const char*, const char*> cases[] = {
        {"<table><tr></tr></table>", "<table data-frame=\"box\"><tr></tr></table>"},
        {"<table border=\"1\"></table>", "<table data-frame=\"box\" border=\"1\"></table>"},
        {"<table data-frame=\"borderless\"></table>", "<table data-frame=\"borderless\"></table>"},
        {"<tr></tr>", "<table data-frame=\"box\"><tr></tr></table>"},
        {"", "<table data-frame=\"box\"></table>"}};
    for (const auto& [html, expected] : cases)
        EXPECT_EQ(set_table_frame_attribute(html, FrameStyle::Box), expected);
    EXPECT_EQ(set_table_frame_attribute("<table>", FrameStyle::None), "<table>");
}

TEST(FrameStyle, IdTellsABorderlessTable) {
    const std::string half = set_table_frame_attribute("<table>", FrameStyle::HalfBordered);
    EXPECT_TRUE(has_box_or_borderless_frame({.id = "p0-tbl-bdless-1", .html = half}));
    EXPECT_FALSE(has_box_or_borderless_frame({.id = "p0-t01", .html = half}));
    EXPECT_FALSE(has_box_or_borderless_frame({.id = "p0-t01", .html = "<table>"}));
}

}  // namespace
}  // namespace lumora::table
