#include "document/signing_notes.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "layout/model/test_lines.h"
#include "store/line_flags.h"

namespace lumora::document {
namespace {

using layout::text_line;

TEST(SigningNotes, BecomeStampsAboveTheLetterhead) {
    Page page = layout::page_of(
        {text_line("Cơ quan: Ủy ban nhân dân", 736, 58, 1032), text_line("tỉnh Hạ Lam", 736, 110, 900),
         text_line("Thời gian ký: 19.02.2025", 736, 162, 1010), text_line("Mẫu số 02", 1900, 100, 2200),
         text_line("CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", 1072, 281, 2274),
         text_line("Thời gian ký: trước ngày 5 tháng 3", 400, 900, 1500)});
    page.layout_regions.push_back(
        {"", "header_image", LayoutRole::Figure, box_polygon({524, 62, 701, 252}), 1});
    lift_signing_notes(page);
    std::vector<std::string> kept;
    for (const Line& line : page.lines)
        if (!has_flag(line, flag::stamp)) kept.push_back(line.text);
    EXPECT_EQ(kept, (std::vector<std::string>{"Mẫu số 02", "CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM",
                                              "Thời gian ký: trước ngày 5 tháng 3"}));
    ASSERT_EQ(page.layout_regions.size(), 2u);
    EXPECT_TRUE(std::ranges::all_of(page.layout_regions,
                                    [](const LayoutRegion& region) { return region.label == stamp_label; }));
}

TEST(SigningNotes, LeaveOtherLetterheadsAlone) {
    Page page = layout::page_of({text_line("Mẫu HK02 ban hành theo Thông tư", 1500, 100, 2200),
                                 text_line("CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", 1072, 281, 2274)});
    page.layout_regions.push_back({"", "logo", LayoutRole::Figure, box_polygon({300, 62, 501, 252}), 1});
    lift_signing_notes(page);
    EXPECT_FALSE(has_flag(page.lines[0], flag::stamp));
    EXPECT_EQ(page.layout_regions[0].label, "logo");
}

}  // namespace
}  // namespace lumora::document
