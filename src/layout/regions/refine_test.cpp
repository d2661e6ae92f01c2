/*
 * Runs refine_layout_regions() on hand-made regions, lines and tables and compares the outcome as
 * strings, so that label, running number, order and box are checked in one go. Roles and scores
 * are left out of these strings; only the last test compares whole regions. The tests cover a page
 * with text, pages with table records, lines that no region holds, and a page without a width.
 */
#include "layout/regions/refine.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "layout/model/test_lines.h"

namespace lumora::layout {
namespace {

// The id "old" occurs in none of the expected strings, so a region that wrongly kept its id would
// show up.
LayoutRegion region(const char* label, LayoutRole role, Box box, float score = 0.8f) {
    return {"old", label, role, box_polygon(box), score};
}

// "id: left,top-right,bottom" of every region, on a page of 2480 x 3508.
std::vector<std::string> refined(const std::vector<LayoutRegion>& regions, const std::vector<Line>& lines,
                                 const std::vector<Table>& tables = {}) {
    std::vector<std::string> result;
    for (const LayoutRegion& r : refine_layout_regions(regions, lines, tables, 2480, 3508)) {
        const Box b = polygon_box(r.polygon);
        // The cast drops the fraction, so a box that is off by less than one pixel can still
        // match.
        const auto whole = [](float value) { return std::to_string(static_cast<int>(value)); };
        result.push_back(r.id + ": " + whole(b.x0) + "," + whole(b.y0) + "-" + whole(b.x1) + "," +
                         whole(b.y1));
    }
    return result;
}

using Texts = std::vector<std::string>;

}  // namespace

TEST(Refine, RebuildsTextRegionsFromLines) {
    const std::vector<Line> lines = {
        text_line("UBND TỈNH HÀ NAM CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", {300, 250, 2250, 300}),
        text_line("QUYẾT ĐỊNH", {1090, 560, 1390, 610}),
        text_line("ỦY BAN NHÂN DÂN TỈNH", {940, 700, 1540, 750}),
        text_line("Căn cứ Luật Tổ chức chính quyền địa phương và các văn", {420, 800, 2250, 850}),
        text_line("bản hướng dẫn thi hành; xét đề nghị của Giám đốc Sở", {300, 870, 2250, 920}),
        text_line("Điều khoản cuối cùng của văn bản này", {300, 1200, 1500, 1250}),
    };
    // Both the text and the paragraph title have the same box, and the lines in it decide what
    // comes out. The reference at 2000 and the footer at 1700 hold no line and must disappear.
    const std::vector<LayoutRegion> regions = {
        region("header", LayoutRole::Header, {280, 230, 2270, 320}),
        region("doc_title", LayoutRole::Title, {1080, 550, 1400, 620}),
        region("text", LayoutRole::Paragraph, {290, 790, 2260, 1260}),
        region("paragraph_title", LayoutRole::Heading, {290, 790, 2260, 1260}, 0.9f),
        region("reference", LayoutRole::Unknown, {290, 2000, 2260, 2100}),
        region("footer", LayoutRole::Footer, {1200, 3400, 1300, 3450}),
        region("footer", LayoutRole::Footer, {1200, 1700, 1300, 1750}),
    };
    // The number in an id runs on over all labels. Between the two lines of layout_text_4 there
    // are 20 pixels (850 to 870), and 280 (920 to 1200) before the line that becomes a region of
    // its own.
    const Texts expected = {
        "layout_header_0: 300,250-905,300",            // the two columns of one line
        "layout_header_1: 1178,250-2250,300",          //
        "layout_doc_title_2: 1090,560-1390,610",       //
        "layout_paragraph_title_3: 940,700-1540,750",  // the body that decides is no letterhead
        "layout_text_4: 300,800-2250,920",             // blank space below cuts the region
        "layout_paragraph_title_5: 300,1200-1500,1250",
        "layout_footer_6: 1200,3400-1300,3450",  // without text, but at the page's edge
    };
    EXPECT_EQ(refined(regions, lines), expected);
}

TEST(Refine, FollowsTableRecords) {
    // The record's box differs by 10 pixels on each side from the model's, which shows whose box
    // is taken.
    Table table{.id = "t", .polygon = box_polygon({300, 1000, 2000, 1400}), .rows = 1, .cols = 1};
    table.cells.push_back({.polygon = table.polygon});
    const std::vector<LayoutRegion> regions = {
        region("table", LayoutRole::Table, {310, 990, 1990, 1410}, 0.7f),
        region("table", LayoutRole::Table, {300, 3000, 2000, 3200}),
    };
    // Once there are records, the region at 3000 has none that matches and is dropped; the other
    // takes on the box of its record.
    EXPECT_EQ(refined(regions, {}, {table}), Texts{"layout_table_0: 300,1000-2000,1400"});
    // With no records at all, both table regions stay.
    EXPECT_EQ(refined(regions, {}).size(), 2u);
}

TEST(Refine, GathersLinesWithoutRegion) {
    // Two columns whose lines alternate, then a paragraph further down.
    std::vector<Line> lines;
    for (int i = 0; i < 3; ++i) {
        const float y = 1000 + 60.0f * static_cast<float>(i);
        lines.push_back(text_line("cột bên trái", {300, y, 1000, y + 50}));
        lines.push_back(text_line("cột bên phải", {1400, y, 2100, y + 50}));
    }
    lines.push_back(text_line("đoạn sau", {300, 1300, 1000, 1350}));
    const Texts expected = {"layout_text_0: 300,1000-1000,1170", "layout_text_1: 1400,1000-2100,1170",
                            "layout_text_2: 300,1300-1000,1350"};
    EXPECT_EQ(refined({}, lines), expected);
}

TEST(Refine, LeavesPagesWithoutSizeAlone) {
    const std::vector regions = {region("text", LayoutRole::Paragraph, {0, 0, 10, 10})};
    // A width of 0 is enough to get the input back unchanged, id included, even though the height
    // is valid.
    EXPECT_EQ(refine_layout_regions(regions, {}, {}, 0, 3508), regions);
}

}  // namespace lumora::layout
