#include "layout/page/header_block.h"

#include <gtest/gtest.h>

namespace lumora::layout {

TEST(HeaderBlock, StylesHeaderLines) {
    const std::pair<const char*, HeaderLineStyle> cases[] = {
        {"Cộng hòa xã hội chủ nghĩa Việt Nam", {true, false}},
        {"Độc lập - Tự do - Hạnh phúc", {true, false}},
        {"Độc lập", {false, false}},
        {"Hà Nội, ngày 05 tháng 3 năm 2024", {false, true}},
        {"ngày 5 tháng 3", {false, false}},
        {"V/v: góp ý dự thảo", {false, true}},
        {"UỶ BAN NHÂN DÂN", {true, false}},
        {"Số: 12/QĐ-UBND", {false, false}},
    };
    for (const auto& [text, style] : cases)
        EXPECT_EQ(header_line_style(make_text_facts(text)), style) << text;
}

}  // namespace lumora::layout
