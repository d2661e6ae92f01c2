/*
 * Paints small synthetic pages with OpenCV, pairs them with hand-made lines, rules, tables and
 * layout regions, and checks which boxes and labels come out. No text recognition runs: the lines
 * are records that claim what was read, so they may differ from the ink or stand where nothing is
 * painted. The Mat from mat_view draws into the page itself, hence painting comes before the
 * search. The first tests look at find_pictures and drop_text_in_pictures; those built on Decided
 * pass the found boxes on to decide_pictures and compare the labels that remain.
 */
#include "recognition/pictures.h"

#include <gtest/gtest.h>

#include <array>
#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"
#include "words/word_records.h"

namespace lumora::recognition {
namespace {

// One page holds three codes and five things that must not count: read text, a coloured field,
// unreadable lines, pen strokes and a cell's ground. The count of exactly three therefore checks
// both sides at once.
TEST(Pictures, AreTooDenseForText) {
    RgbImage page = *RgbImage::create(1000, 600);
    cv::Mat pixels = preprocess::mat_view(page);
    Table table{.id = "t", .polygon = box_polygon({20, 20, 980, 320}), .rows = 1, .cols = 4};
    for (int c = 0; c < 4; ++c) {
        const cv::Rect cell(20 + 240 * c, 20, 240, 300);
        cv::rectangle(pixels, cell, {}, 2);
        const auto x = static_cast<float>(cell.x);
        table.cells.push_back({.id = std::to_string(c), .polygon = box_polygon({x, 20, x + 240, 320})});
    }
    // The third code, at (500, 420), lies on this field. Its box has to end at the code's own
    // lower edge, 420 + 8 * 16 = 548, and not at the field's, 340 + 240 = 580.
    cv::rectangle(pixels, {300, 340, 400, 240}, cv::Scalar(40, 60, 110), cv::FILLED);  // a field with text
    cv::rectangle(pixels, {310, 350, 180, 30}, cv::Scalar::all(240), cv::FILLED);
    // Each code has 8 x 8 modules of 16 pixels, so 128 pixels a side; two of three modules are
    // black. The first lies inside a table cell, the second on bare paper.
    for (const cv::Point at : {cv::Point(70, 100), cv::Point(70, 400), cv::Point(500, 420)})
        for (int i = 0; i < 64; ++i)  // a code
            if (i % 3 != 1)
                cv::rectangle(pixels, {at.x + 16 * (i % 8), at.y + 16 * (i / 8), 16, 16}, {}, cv::FILLED);
    std::vector<Line> lines;
    for (const char* text : {"Mực in laser", "dùng cho máy", "văn phòng"}) {  // read as text
        const int y = 60 + 40 * static_cast<int>(lines.size());
        cv::putText(pixels, "Muc in laser", {280, y + 24}, cv::FONT_HERSHEY_SIMPLEX, 0.9, {}, 3);
        lines.push_back(
            {.polygon = box_polygon({278, y + 0.0f, 470, y + 30.0f}), .text = text, .score = 0.95f});
    }
    // The line's score falls to 0.5, but its first word keeps 0.9. Whoever judges by the line's
    // score alone would take these three lines for a picture.
    for (Line& line : lines) {  // one doubtful word doesn't make a picture of a text
        const auto [x0, top, x1, bottom] = polygon_box(line.polygon);
        line.score = 0.5f;
        put_word_records(line, {{WordSpan{0, 0.9f, x0, top, 400, bottom, line.text}, {}, {}, {}},
                                {WordSpan{1, 0.5f, 410, top, x1, bottom, "…"}, {}, {}, {}}});
    }
    // Six rows of 24 pixels with blanks of 12 between them: dense ink without any Line that
    // vouches for it, and still no picture.
    for (int i = 0; i < 6; ++i)  // lines that could not be read
        for (int x = 760; x < 960; x += 16) cv::rectangle(pixels, {x, 360 + 36 * i, 12, 24}, {}, cv::FILLED);
    cv::ellipse(pixels, {620, 170}, {90, 60}, 20, 0, 360, {}, 3);  // a pen
    cv::line(pixels, {530, 250}, {710, 100}, {}, 3);
    cv::rectangle(pixels, {742, 22, 236, 296}, cv::Scalar(40, 90, 160), cv::FILLED);  // the cell's own colour
    // This misreading lies within the first code, which covers 70 to 198 across and 100 to 228
    // down. It stands both as a line and in cell 0, since both places have to be emptied.
    lines.push_back(
        {.polygon = box_polygon({80, 150, 120, 180}), .text = "gg", .auto_text = "gg", .score = 0.6f});
    table.cells[0].text = table.cells[0].auto_text = "gg";

    // The table is copied here, so the text of cell 0 must be set before.
    std::vector<Table> tables = {table};
    lines.push_back({.polygon = box_polygon({310, 350, 490, 380}), .text = "Địa chỉ", .score = 0.95f});
    preprocess::DrawnRules rules;
    for (const int y : {20, 320}) rules.horizontal.push_back({y, 20, 980});
    for (int x = 20; x <= 980; x += 240) rules.vertical.push_back({x, 20, 320});
    std::vector<Box> found = find_pictures(page, rules, lines, {});
    ASSERT_EQ(found.size(), 3u);
    // The sum of left and top tells the codes apart: 70 + 100 = 170, 70 + 400 = 470 and 500 + 420
    // = 920. The checks below rely on this order, not on the order in which the boxes are
    // returned.
    std::ranges::sort(found, {}, [](const Box& box) { return box.y0 + box.x0; });
    EXPECT_NEAR(found[0].x0, 70, 8);
    EXPECT_NEAR(found[0].y1, 228, 8);
    EXPECT_NEAR(found[1].x0, 70, 8);
    EXPECT_NEAR(found[2].y1, 548, 8);
    drop_text_in_pictures(found, 0, tables, lines);
    // Of five lines, three printed ones, "gg" and the label on the field, just "gg" goes.
    EXPECT_EQ(lines.size(), 4u);
    EXPECT_EQ(tables[0].cells[0].text, "");
}

// The layout model cuts off edges, even where one passes for a rule, and takes codes for seals.
TEST(Pictures, CorrectTheRegionsOfTheLayoutModel) {
    RgbImage page = *RgbImage::create(1000, 1000);
    cv::Mat pixels = preprocess::mat_view(page);
    pixels.setTo(cv::Scalar::all(255));
    // A slanted outline from 100 to 500 across and 100 to 420 down. The region given below, 105 to
    // 485 by 110 to 415, cuts into all four sides.
    const std::vector<cv::Point> plan = {{100, 130}, {480, 100}, {500, 400}, {110, 420}};
    cv::polylines(pixels, plan, true, {}, 6);
    for (int x = 0; x < 200; x += 20) {
        // The code and the seal have the same outer size and differ in density: bars of 12 in
        // every 20 pixels against 7 in every 20, about 60 and 35 percent ink.
        cv::rectangle(pixels, {600 + x, 100, 12, 200}, {}, cv::FILLED);  // a code
        cv::rectangle(pixels, {600 + x, 600, 7, 200}, {}, cv::FILLED);   // a seal
    }
    // A dimension figure just above the plan's upper right corner. It belongs to the drawing
    // although it was read with full score, so the grown region has to reach up to 72 at least.
    cv::putText(pixels, "2", {470, 88}, cv::FONT_HERSHEY_SIMPLEX, 0.9, {}, 3);
    const std::vector<Line> lines = {{.polygon = box_polygon({100, 900, 500, 930}), .text = "Sơ đồ"},
                                     {.polygon = box_polygon({468, 64, 490, 92}), .text = "2", .score = 1}};
    // The plan's right edge runs from x = 480 to 500, and this rule at 492 claims most of it.
    // Growth must not stop there.
    preprocess::DrawnRules rules{.vertical = {{492, 110, 390}}, .width = 1000, .height = 1000};
    std::vector<LayoutRegion> regions = {
        {"", "image", LayoutRole::Figure, box_polygon({105, 110, 485, 415}), 1},
        {"", "seal", LayoutRole::Seal, box_polygon({600, 100, 792, 300}), 1},
        {"", "seal", LayoutRole::Seal, box_polygon({600, 600, 792, 800}), 1}};
    const std::vector<Box> found = find_pictures(page, rules, lines, regions);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_NEAR(found[0].y0, 100, 8);
    const Box whole = polygon_box(regions[0].polygon);
    EXPECT_TRUE(whole.x0 <= 100 && whole.y0 <= 72 && whole.x1 >= 500 && whole.y1 >= 420);
    EXPECT_EQ(regions[1].role, LayoutRole::Figure);
    EXPECT_EQ(regions[2].role, LayoutRole::Seal);
}

// On a page that lies askew some rules are missed.
TEST(Pictures, AreFoundBetweenRulesThatNobodyKnows) {
    // The search gets empty rules, though three frames are drawn. Each holds one picture of 240 x
    // 160 made of two colours, the second painted over the lower half of the first. The frames
    // must neither merge the pictures nor become pictures themselves.
    RgbImage page = *RgbImage::create(1000, 1000);
    cv::Mat pixels = preprocess::mat_view(page);
    pixels.setTo(cv::Scalar::all(255));
    for (int i = 0; i < 3; ++i) {
        cv::rectangle(pixels, {100, 100 + 260 * i, 800, 260}, {}, 4);
        cv::rectangle(pixels, {130, 140 + 260 * i, 240, 160}, cv::Scalar(40, 90, 160), cv::FILLED);
        cv::rectangle(pixels, {130, 220 + 260 * i, 240, 80}, cv::Scalar(160, 90, 40), cv::FILLED);
    }
    const std::vector<Line> lines = {
        {.polygon = box_polygon({100, 920, 500, 950}), .text = "Giá chưa gồm thuế", .score = 0.99f}};
    EXPECT_EQ(find_pictures(page, {}, lines, {}).size(), 3u);
}

// The word ends 6 pixels above the bars, near enough to be mistaken for a part of them. Had the
// region taken it in, its top would move from 300 to about 264, far beyond the tolerance of 4.
TEST(Pictures, TakeInNoShortLineOfTextBesideThem) {
    RgbImage page = *RgbImage::create(1000, 1000);
    cv::Mat pixels = preprocess::mat_view(page);
    pixels.setTo(cv::Scalar::all(255));
    for (int x = 120; x < 520; x += 20) cv::rectangle(pixels, {x, 300, 12, 300}, {}, cv::FILLED);
    cv::putText(pixels, "tay.", {100, 290}, cv::FONT_HERSHEY_SIMPLEX, 0.9, {}, 3);
    const std::vector<Line> lines = {
        {.polygon = box_polygon({98, 264, 150, 294}), .text = "tay.", .score = 0.9f},
        {.polygon = box_polygon({100, 900, 500, 930}), .text = "Đọc sách cùng ông bà", .score = 0.99f}};
    const Polygon known = box_polygon({120, 300, 512, 600});
    std::vector<LayoutRegion> regions = {{"", "image", LayoutRole::Figure, known, 1}};
    (void)find_pictures(page, {}, lines, regions);
    EXPECT_NEAR(polygon_box(regions[0].polygon).y0, 300, 4);
}

TEST(Pictures, EndAboveTheLineBelowACode) {
    RgbImage page = *RgbImage::create(1000, 600);
    cv::Mat pixels = preprocess::mat_view(page);
    pixels.setTo(cv::Scalar::all(255));
    // Bars stand 12 apart up to x = 344, then the next is at 416. That leaves a blank of 66
    // pixels, which must not split the code in two.
    for (int x = 200; x < 600; x += x == 344 ? 72 : 12)  // with a wide blank
        cv::rectangle(pixels, {x, 100, 6, 100}, {}, cv::FILLED);
    // The text's box begins at 204, 4 pixels below the bars, and its middle word is doubtful. The
    // found box must end above 212 and so leave the letters out.
    cv::putText(pixels, "Ma ve/TicketID: 60571947", {400, 230}, cv::FONT_HERSHEY_SIMPLEX, 0.9, {}, 3);
    Line line{.polygon = box_polygon({398, 204, 780, 234}), .text = "Mã vé/TicketlD: 60571947"};
    line.score = 0.3f;
    const auto word = [](std::uint64_t i, float score, float from, float to, const char* text) {
        return WordRecord{WordSpan{i, score, from, 204, to, 234, text}, {}};
    };
    put_word_records(line, {word(0, 0.9f, 398, 440, "Mã"), word(1, 0.3f, 450, 630, "vé/TicketlD:"),
                            word(2, 0.9f, 640, 780, "60571947")});
    std::vector<Line> lines = {line};
    const std::vector<Box> found = find_pictures(page, {}, lines, {});
    ASSERT_EQ(found.size(), 1u);
    EXPECT_LT(found[0].y1, 212);
    // This box is made larger than the found one on purpose. It covers the first word and most of
    // the second but not the third, which starts at 640; the line must then stay whole, with no
    // words cut from it.
    drop_text_in_pictures(std::array{Box{196, 96, 610, 240}}, 0, {}, lines);
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(lines[0].text, line.text);
}

// The figures span 80 to 452 and 540 to 912. The 88 pixels between them must survive the growing
// of both regions.
TEST(Pictures, BesideEachOtherStayTwo) {
    RgbImage page = *RgbImage::create(1000, 600);
    cv::Mat pixels = preprocess::mat_view(page);
    pixels.setTo(cv::Scalar::all(255));
    std::vector<LayoutRegion> regions;
    for (const int left : {80, 540}) {
        for (int x = 0; x < 380; x += 20) cv::rectangle(pixels, {left + x, 100, 12, 240}, {}, cv::FILLED);
        const auto x = static_cast<float>(left);
        regions.push_back({"", "image", LayoutRole::Figure, box_polygon({x, 100, x + 372, 340}), 1});
    }
    const std::vector<Line> lines = {{.polygon = box_polygon({100, 540, 500, 570}), .text = "Mặt bằng"}};
    EXPECT_EQ(find_pictures(page, {}, lines, regions).size(), 2u);
}

// A flat area of 760 x 360 in light grey is large enough for a picture but shows nothing, so size
// and tone alone don't make one.
TEST(Pictures, AreNoPaperBetweenThickRules) {
    RgbImage page = *RgbImage::create(1000, 600);
    preprocess::mat_view(page)(cv::Rect(120, 120, 760, 360)).setTo(cv::Scalar::all(230));
    const std::vector<Line> lines = {{.polygon = box_polygon({100, 540, 500, 570}), .text = "Mặt bằng"}};
    EXPECT_TRUE(find_pictures(page, {}, lines, {}).empty());
}

// The black margins, 24 pixels wide at the sides and 16 at top and bottom, join into a ring around
// the page. Taken as one shape, its box would be the whole page.
TEST(Pictures, AreNoPagesWithBlackEdges) {
    RgbImage page = *RgbImage::create(1000, 600);
    cv::Mat pixels = preprocess::mat_view(page);
    pixels.setTo(0);
    pixels(cv::Rect(24, 16, 952, 568)).setTo(cv::Scalar::all(255));
    std::vector<Line> lines;
    for (int y = 60; y < 520; y += 40) {  // numbers of one column, too short to be surely text
        cv::putText(pixels, "01", {500, y + 24}, cv::FONT_HERSHEY_SIMPLEX, 0.9, {}, 3);
        lines.push_back(
            {.polygon = box_polygon({498, y + 0.0f, 540, y + 30.0f}), .text = "01", .score = 0.9f});
    }
    EXPECT_TRUE(find_pictures(page, {}, lines, {}).empty());
}

// The title is 170 pixels high and the six lines below it 30, so its thick strokes are as large as
// a small picture. The confident reading has to outweigh that.
TEST(Pictures, AreNoShortLinesOfATitle) {
    RgbImage page = *RgbImage::create(1000, 600);
    cv::Mat pixels = preprocess::mat_view(page);
    pixels.setTo(cv::Scalar::all(255));
    cv::putText(pixels, "QUY", {300, 260}, cv::FONT_HERSHEY_SIMPLEX, 6, {}, 30);
    std::vector<Line> lines = {{.polygon = box_polygon({290, 110, 690, 280}), .text = "QUỸ", .score = 0.99f}};
    for (int y = 320; y < 560; y += 40)
        lines.push_back(
            {.polygon = box_polygon({300, y + 0.0f, 600, y + 30.0f}), .text = "Chủ đề", .score = 1});
    EXPECT_TRUE(find_pictures(page, {}, lines, {}).empty());
}

Line text_at(const char* text, const Box& box) {
    return {.polygon = box_polygon(box), .text = text, .auto_text = text, .score = 0.95f};
}

// A page of 2480 x 3508 with one figure or seal that the layout model found, and what becomes of it.
struct Decided {
    RgbImage page = *RgbImage::create(2480, 3508);
    std::vector<Line> lines = {text_at("Một dòng chữ của trang", {300, 3000, 900, 3050})};
    std::vector<Table> tables;
    std::vector<LayoutRegion> regions;

    // A fresh page is white paper with one line of text 50 pixels high; each case adds just what
    // it is about.
    Decided() { preprocess::mat_view(page).setTo(cv::Scalar::all(255)); }
    cv::Mat pixels() { return preprocess::mat_view(page); }
    Decided& add(LayoutRole role, const Box& box) {
        regions.push_back({"", "image", role, box_polygon(box), 0.9f});
        return *this;
    }
    // The labels, in the order of the regions.
    std::string labels() {
        // The search runs first because it may enlarge the regions that decide_pictures then
        // judges. Both change the members, so a case calls this once and can look at regions and
        // tables afterwards.
        const std::vector<Box> found = find_pictures(page, {}, lines, regions);
        decide_pictures(page, found, lines, tables, regions);
        std::string all;
        for (const LayoutRegion& region : regions)
            all += (all.empty() ? "" : " ") + (region.role == LayoutRole::Seal ? "seal" : region.label);
        return all;
    }
};

// The figure covers a coloured band with a white heading. It is dropped when the heading explains
// all that is on it; a sun beside the text, or a heading that nobody read, keeps it.
TEST(Pictures, AreNoHeadingsOnAColouredGround) {
    const auto heading = [](bool with_sun, bool is_read) {
        Decided page;
        cv::rectangle(page.pixels(), {100, 100, 1800, 120}, cv::Scalar(30, 90, 170), cv::FILLED);
        cv::putText(page.pixels(), "HOA DON", {800, 180}, cv::FONT_HERSHEY_SIMPLEX, 1.5, cv::Scalar::all(255),
                    4);
        if (with_sun) cv::circle(page.pixels(), {250, 160}, 55, cv::Scalar(240, 200, 40), cv::FILLED);
        if (is_read) page.lines.push_back(text_at("HÓA ĐƠN", {795, 140, 1025, 190}));
        return page.add(LayoutRole::Figure, {96, 96, 1904, 224}).labels();
    };
    EXPECT_EQ(heading(false, true), "");
    EXPECT_NE(heading(true, true), "");
    EXPECT_NE(heading(false, false), "");
}

TEST(Pictures, AreTakenForTextTablesAndSealsNoMore) {
    Decided text;
    text.lines.push_back(text_at("một đoạn văn bản", {500, 2000, 1400, 2050}));
    text.lines.push_back(text_at("bị nhận nhầm là hình", {500, 2060, 1400, 2110}));
    EXPECT_EQ(text.add(LayoutRole::Figure, {480, 1980, 1420, 2130}).labels(), "");

    Decided seal;
    // Three overlapping pieces of one seal have to become a single region. Its box is their union:
    // the left edge comes from the third, the right from the second, top and bottom from the
    // first.
    for (const Box& piece : {Box{1500, 2000, 1900, 2400}, {1600, 2010, 2000, 2390}, {1490, 2020, 1700, 2380}})
        seal.add(LayoutRole::Seal, piece);
    EXPECT_EQ(seal.labels(), "seal");
    EXPECT_EQ(polygon_box(seal.regions[0].polygon), (Box{1490, 2000, 2000, 2400}));

    Decided form;  // "Ảnh 4 × 6 cm" is drawn as a table of one cell, and a staple is no picture
    const Polygon frame = box_polygon({303, 240, 688, 410});
    form.lines.push_back(text_at("CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", {950, 256, 2030, 300}));
    form.tables = {{.id = "t1", .polygon = frame, .rows = 1, .cols = 1}};
    form.tables[0].cells = {{.id = "1", .polygon = frame, .text = "Ảnh"}};
    // The one label belongs to the region made from the table. The figure of 110 x 60 given here
    // is the staple, and it has to vanish.
    EXPECT_EQ(form.add(LayoutRole::Figure, {90, 90, 200, 150}).labels(), "picture");
    EXPECT_TRUE(form.tables.empty());
}

// No region is given, so an "ink" label can come only from decide_pictures itself. The other lines
// are 50 high: a single character of 200 is four times that and counts as a signature, one of 75
// doesn't, and neither does a whole word of 200.
TEST(Pictures, SignaturesAreNoText) {
    struct Case {
        const char* text;
        float height;
        const char* expected;
    };
    const Case cases[] = {{"V", 200, "ink"}, {"7", 200, "ink"}, {"7", 75, ""}, {"Điều", 200, ""}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        Decided page;
        for (float y = 3100; y < 3300; y += 60)
            page.lines.push_back(text_at("Một dòng chữ", {300, y, 900, y + 50}));
        page.lines.push_back(text_at(c.text, {1200, 800, 1260, 800 + c.height}));
        EXPECT_EQ(page.labels(), c.expected);
    }
}

}  // namespace
}  // namespace lumora::recognition
