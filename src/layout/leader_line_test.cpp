#include "layout/leader_line.h"

#include <gtest/gtest.h>

namespace lumora::layout {

TEST(LeaderLine, SplitsEntriesAndLeavesForms) {
    struct Case {
        const char* text;
        const char* title;  // null: no entry
        const char* page;
    };
    const Case cases[] = {
        {"Chương 1. Quy định chung ........ 5", "Chương 1. Quy định chung", "5"},
        {"Lời nói đầu . . . . . . iv", "Lời nói đầu", "iv"},
        {"Phụ lục……12", "Phụ lục", "12"},
        {"Họ và tên: ..............", "Họ và tên:", ""},
        {"abc.....", "abc", ""},
        {"Họ và tên: ........ Ngày sinh: ........", nullptr, nullptr},
        {"Họ và tên: ______ Lớp: ......", nullptr, nullptr},
        {"Ký tên ___", nullptr, nullptr},
        {"Mục 1 .... 5", nullptr, nullptr},
        {"...... 12", nullptr, nullptr},
        {"Tổng cộng ........ 1.234.567", nullptr, nullptr},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.text);
        const auto entry = parse_leader_entry(c.text, 1500);
        ASSERT_EQ(entry.has_value(), c.title != nullptr);
        if (entry) {
            EXPECT_EQ(*entry, (TocEntry{c.title, c.page, 2000}));
        }
    }
}

}  // namespace lumora::layout
