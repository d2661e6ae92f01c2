#include "line_style/line_ink.h"

#include <gtest/gtest.h>

#include "preprocess/page_test.h"

namespace lumora::line_style {
namespace {

using namespace preprocess::test;

Line line(const char* text, Box box, float score = 0.95f, TextStatus status = TextStatus::Auto) {
    return {.polygon = box_polygon(box), .text = text, .score = score, .status = status};
}

TEST(LineInk, KeepsOnlyWhatIsWritten) {
    RgbImage page = white_page(), raw = white_page();
    write(page, "Cong hoa xa hoi", 100, 120);
    fill(page, 100, 200, 400, 40, 0x203050);
    write(page, "Don gia", 120, 228, 16, 2, 0xffffff);
    fill(page, 300, 610, 12, 1);  // little more than dust
    write(raw, "Giam doc", 800, 1320);
    draw_seal(raw, 500, 1300, 60);
    std::vector<Line> lines = {
        line("Cong hoa", {98, 98, 320, 128}),
        line("white on blue", {110, 205, 260, 235}),
        line("nothing", {100, 300, 300, 330}),
        line("nothing, but typed by the user", {100, 300, 300, 330}, 0, TextStatus::Edited),
        line("wiped out with a seal", {798, 1300, 920, 1326}),
        line("read out of the seal", {440, 1280, 560, 1320}),
        line("doubtful specks", {300, 600, 330, 620}, 0.3f),
        line("too small to tell", {10, 10, 14, 14}),
    };
    preprocess::PagePicture picture(std::move(page));
    picture.raw = std::move(raw);
    retain_lines_with_ink(lines, picture, {});
    std::vector<std::string> kept;
    for (const Line& one : lines) kept.push_back(one.text);
    EXPECT_EQ(kept, (std::vector<std::string>{"Cong hoa", "white on blue", "nothing, but typed by the user",
                                              "wiped out with a seal", "too small to tell"}));
}

TEST(LineInk, DropsWhatWasReadOutOfSeals) {
    RgbImage page = white_page();
    fill(page, 0, 0, 1240, 1754, 0xffffff);
    for (int y = 100; y < 1700; y += 8) fill(page, 0, y, 1240, 2);
    const LayoutRegion seal = {.role = LayoutRole::Seal, .polygon = box_polygon({700, 1000, 900, 1200})};
    Line slanted = line("TINH PHU THO", {720, 1020, 860, 1050});
    slanted.polygon[1].y += 60;
    slanted.polygon[2].y += 60;
    std::vector<Line> lines = {
        slanted,
        line("MSDN", {720, 1100, 800, 1120}),
        line("Nguyễn Văn Hùng", {720, 1150, 890, 1180}),
        line("MSDN", {100, 1100, 180, 1120}),
    };
    retain_lines_with_ink(lines, std::move(page), {&seal, 1});
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines[0].text, "Nguyễn Văn Hùng");
    EXPECT_EQ(lines[1].polygon[0].x, 100);
}

}  // namespace
}  // namespace lumora::line_style
