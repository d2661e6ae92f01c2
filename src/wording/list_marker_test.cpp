#include "wording/list_marker.h"

#include <gtest/gtest.h>

namespace lumora::wording {

TEST(ListMarker, IsCutOff) {
    struct Case {
        const char* text;
        const char* marker;  // null: no item
        const char* rest;
    };
    const Case cases[] = {
        {" • Nội dung ", "•", "Nội dung"},
        {"•Nội dung", "•", "Nội dung"},
        {"✓ Đã nộp", "✓", "Đã nộp"},
        {"•", nullptr, nullptr},
        {"* * *", nullptr, nullptr},
        {"- Điều khoản", "-", "Điều khoản"},
        {"-5", nullptr, nullptr},
        {"1.2. Phạm vi", "1.2.", "Phạm vi"},
        {"1.2.Phạm vi", nullptr, nullptr},
        {"1.2 Phạm vi", nullptr, nullptr},
        {"3.Kết luận", "3.", "Kết luận"},
        {"12) Ghi chú", "12)", "Ghi chú"},
        {"2024. Năm", "2024.", "Năm"},
        {"12345. x", nullptr, nullptr},
        {"a) Mục tiêu", "a)", "Mục tiêu"},
        {"a. Mục tiêu", nullptr, nullptr},
        {"đ) Mục", "đ)", "Mục"},
        {"3.", nullptr, nullptr},
        {"", nullptr, nullptr},
        {"15 tháng 3.", nullptr, nullptr},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.text);
        const auto marker = split_list_marker(c.text);
        ASSERT_EQ(marker.has_value(), c.marker != nullptr);
        if (marker) {
            EXPECT_EQ(*marker, (ListMarker{c.marker, c.rest}));
        }
    }
}

TEST(ListMarker, HasKindAndLevel) {
    struct Case {
        const char* marker;
        std::uint64_t indent;
        ListNumbering expected;
    };
    const Case cases[] = {
        {"1.", 800, {ListKind::Decimal, 0}},   {"1.2.", 0, {ListKind::Decimal, 1}},
        {"12)", 800, {ListKind::Decimal, 1}},  {"12)", 700, {ListKind::Decimal, 0}},
        {"c)", 0, {ListKind::LowerLetter, 1}}, {"C)", 0, {ListKind::UpperRoman, 0}},
        {"ii", 0, {ListKind::Bullet, 0}},      {"–", 650, {ListKind::Bullet, 1}},
        {"•", 650, {ListKind::Bullet, 0}},     {"B)", 720, {ListKind::Bullet, 1}},
        {")", 0, {ListKind::Bullet, 0}},       {"đ)", 0, {ListKind::LowerLetter, 1}},
    };
    for (const Case& c : cases) EXPECT_EQ(list_marker_level(c.marker, c.indent), c.expected) << c.marker;
}

TEST(ListMarker, ReadsDottedNumbers) {
    EXPECT_EQ(parse_dotted_heading_number("1.2.3.4.5.6.7.8.9.")->size(), 9u);
    EXPECT_EQ(parse_dotted_heading_number("2147483647.")->front(), 2147483647u);
    for (const char* text :
         {"", ".", "1.2", "1..2.", "01.", "0.", "+1.", "1.a.", "2147483648.", "1.2.3.4.5.6.7.8.9.1."})
        EXPECT_FALSE(parse_dotted_heading_number(text)) << text;
}

}  // namespace lumora::wording
