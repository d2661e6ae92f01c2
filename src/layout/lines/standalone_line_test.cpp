#include "layout/lines/standalone_line.h"

#include <gtest/gtest.h>

namespace lumora::layout {
namespace {

constexpr float page_width = 1000;

Line line_at(const char* text, float x0, float x1) {
    return {.polygon = box_polygon({x0, 100, x1, 130}), .text = text};
}

}  // namespace

TEST(StandaloneLine, KnowsDateLines) {
    struct Case {
        const char* text;
        float x0, x1;
        bool date;
    };
    const Case cases[] = {
        {"Hà Nội, ngày 15 tháng 3 năm 2024", 500, 950, true},
        {"Hà Nội, ngày 15 tháng 3 năm 2024", 300, 950, false},
        {"Hà Nội, ngày 15 tháng 3 năm 2024", 420, 990, false},
        {"Ngày 15 tháng 3", 500, 950, false},
        {"tháng 3/2024", 500, 950, true},
    };
    for (const Case& c : cases) {
        const Line line = line_at(c.text, c.x0, c.x1);
        EXPECT_EQ(is_date_line(make_line_view(line), page_width), c.date) << c.text << c.x0;
    }
}

TEST(StandaloneLine, KnowsLinesThatStandAlone) {
    struct Case {
        const char* text;
        float x0, x1;
        const char* next;  // null: the last line
        bool alone;
    };
    const Case cases[] = {
        {"CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", 200, 800, nullptr, true},
        {"CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", 100, 700, nullptr, false},
        {"Kính gửi: Ủy ban nhân dân", 200, 800, nullptr, true},
        {"Kính gửi: Ủy ban nhân dân", 200, 800, "- Sở Tài chính", false},
        {"Kính gửi: Ủy ban nhân dân", 300, 700, "- Sở Tài chính", true},
        {"QUYẾT ĐỊNH", 400, 600, "Về việc", true},
        {"(Kèm theo Quyết định số 12)", 200, 800, nullptr, true},
        {"Phạm vi của", 400, 600, nullptr, false},
        {"ĐIỀU 5", 400, 600, "quy định", false},
    };
    for (const Case& c : cases) {
        const Line line = line_at(c.text, c.x0, c.x1), after = line_at(c.next ? c.next : "", 100, 900);
        const LineView next = make_line_view(after);
        EXPECT_EQ(is_standalone_heading_line(make_line_view(line), c.next ? &next : nullptr, page_width),
                  c.alone)
            << c.text << " before " << (c.next ? c.next : "nothing");
    }
}

TEST(StandaloneLine, KnowsSectionHeadings) {
    const auto heading = [](const char* text, std::optional<LayoutRole> role = {}) {
        return is_section_heading(make_text_facts(text), role);
    };
    EXPECT_TRUE(heading("một hai ba", LayoutRole::Heading));
    EXPECT_FALSE(heading("1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 20 21", LayoutRole::Heading));
    EXPECT_TRUE(heading("Chương II. Quy định chung"));
    EXPECT_FALSE(heading("Section 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19"));
    EXPECT_TRUE(heading("DANH SÁCH ĐẠI BIỂU"));
    EXPECT_FALSE(heading("DANH SÁCH ĐẠI BIỂU."));
    EXPECT_FALSE(heading("IV."));
}

}  // namespace lumora::layout
