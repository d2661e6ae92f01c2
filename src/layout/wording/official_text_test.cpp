/*
 * Checks the tests of wording on short sample lines, with cases on both sides of each rule, and
 * then the full style that a header line gets.
 */
#include "layout/wording/official_text.h"

#include <gtest/gtest.h>

namespace lumora::layout {

TEST(OfficialText, KnowsItsLines) {
    const auto facts = [](const char* text) { return make_text_facts(text); };
    for (const char* text : {"V/v: tuyển dụng", "VỀ VIỆC TUYỂN DỤNG", "Về kết quả"})
        EXPECT_TRUE(is_subject_line(facts(text))) << text;
    // The same words as the last sample above, but all in capitals, which makes them a title.
    EXPECT_FALSE(is_subject_line(facts("VỀ KẾT QUẢ")));
    EXPECT_TRUE(is_document_number_line(facts("Số: 12/QĐ-UBND")));
    EXPECT_FALSE(is_document_number_line(facts("SỐ12")));
    // Outer blanks and case do not matter, while further words do.
    EXPECT_TRUE(is_document_type(facts(" Báo cáo ")));
    EXPECT_FALSE(is_document_type(facts("BÁO CÁO TỔNG KẾT")));

    // One text, two answers: the signature cue sees trimmed text and finds "KT.", the signer cue
    // turns it down because of the blank in front. The line has a name because the view points to
    // it.
    const Line indented{.text = " KT. TRƯỞNG PHÒNG"};
    EXPECT_TRUE(has_signature_cue(facts(" KT. TRƯỞNG PHÒNG")));
    EXPECT_FALSE(has_signer_cue(make_line_view(indented)));
}

TEST(OfficialText, StylesHeaderLines) {
    // "Độc lập" and "ngày 5 tháng 3" each lack the second half of their rule and stay plain; "UỶ
    // BAN" tests the other placing of the tone mark.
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
