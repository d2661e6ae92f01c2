#include "layout/page/header_block.h"

#include <gtest/gtest.h>

namespace lumora::layout {

TEST(HeaderBlock, StylesHeaderLines) {
    const std::pair<const char*, HeaderLineStyle> cases[] = {
        {"Cộng hòa xã hội chủ nghĩa Việt Nam", {true, false, 24}},
        {"Độc lập - Tự do - Hạnh phúc", {true, false, 24}},
        {"Độc lập", {false, false, 24}},
        {"Hà Nội, ngày 05 tháng 3 năm 2024", {false, true, 24}},
        {"ngày 5 tháng 3", {false, false, 24}},
        {"V/v: góp ý dự thảo", {false, true, 20}},
        {"UỶ BAN NHÂN DÂN", {true, false, 24}},
        {"Số: 12/QĐ-UBND", {false, false, 24}},
    };
    for (const auto& [text, style] : cases)
        EXPECT_EQ(header_line_style(make_text_facts(text)), style) << text;
}

}  // namespace lumora::layout
