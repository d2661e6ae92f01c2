#include "wording/official_text.h"

#include <gtest/gtest.h>

#include <array>

namespace lumora::wording {

TEST(OfficialText, KnowsItsLines) {
    const auto facts = [](const char* text) { return make_text_facts(text); };
    for (const char* text : {"V/v: tuyển dụng", "VỀ VIỆC TUYỂN DỤNG", "Về kết quả"})
        EXPECT_TRUE(is_subject_line(facts(text))) << text;
    EXPECT_FALSE(is_subject_line(facts("VỀ KẾT QUẢ")));
    EXPECT_TRUE(is_document_number_line(facts("Số: 12/QĐ-UBND")));
    EXPECT_TRUE(is_document_number_line(facts("Bản án số: 12/2023/DS-ST")));
    EXPECT_FALSE(is_document_number_line(facts("SỐ12")));
    EXPECT_TRUE(is_document_type(facts(" Báo cáo ")));
    EXPECT_FALSE(is_document_type(facts("BÁO CÁO TỔNG KẾT")));

    for (const char* text : {"CÔNG VĂN ĐẾN", "SAO Y BAN CHÍNH", "ĐÃ THU TIỀN", "Chuyển: ....."})
        EXPECT_TRUE(are_stamped(std::array{facts(text)})) << text;
    for (const char* text : {"SỔ CÔNG VĂN ĐẾN", "Đã thu tiền", "Chuyển khoản: 0123", "TỪ", "ĐẾN"})
        EXPECT_FALSE(are_stamped(std::array{facts(text)})) << text;
    EXPECT_TRUE(are_stamped(std::array{facts("ĐẾN"), facts("Số: 205")}));
    EXPECT_FALSE(are_stamped(std::array{facts("TỪ"), facts("ĐẾN")}));

    for (const char* text : {"Ký bởi: UBND tỉnh X", "SAO Y; VĂN PHÒNG; 20/02/2025; 10:47:25 +07:00"})
        EXPECT_TRUE(is_signing_note(facts(text))) << text;
    for (const char* text : {"Mẫu số 01", "(Ký, ghi rõ họ tên)", "Từ 7:30 đến 11:30"})
        EXPECT_FALSE(is_signing_note(facts(text))) << text;

    EXPECT_TRUE(has_signature_cue(facts(" KT. TRƯỞNG PHÒNG")));
    EXPECT_FALSE(has_signer_cue(facts(" KT. TRƯỞNG PHÒNG")));
    EXPECT_TRUE(has_signer_cue(facts("For and on behalf of the seller")));
    EXPECT_TRUE(has_signer_cue(facts("Prepared by / Người lập")));
}

TEST(OfficialText, FindsTheMottoBehindOtherText) {
    const auto before = [](std::string_view text) {
        const auto at = find_motto_after_text(text);
        return at ? std::string(text.substr(0, *at)) : "none";
    };
    EXPECT_EQ(before("UBND TỈNH X CỘNG HÒA XÃ HỘI"), "UBND TỈNH X ");
    EXPECT_EQ(before("UBND TỈNH X CỘNG HOÀ XÃ HỘI"), "UBND TỈNH X ");
    EXPECT_EQ(before("Sở Y tế Cộng hoa xã hội"), "Sở Y tế ");
    EXPECT_EQ(before("Cộng hòa xã hội"), "none");
    EXPECT_EQ(before("Căn cứ Hiến pháp nước Cộng hòa xã hội chủ nghĩa Việt Nam"), "none");
    EXPECT_EQ(before("Nhà  Nước\u00A0CỘNG HÒA"), "none");
    // Upper-casing lengthens these letters.
    EXPECT_EQ(before("ŉ ﬃ ệ CỘNG HÒA"), "ŉ ﬃ ệ ");
}

TEST(OfficialText, KnowsBothSpellings) {
    const auto facts = [](const char* text) { return make_text_facts(text); };
    for (const char* text : {"CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", "CỘNG HOÀ XÃ HỘI CHỦ NGHĨA VIỆT NAM",
                             "Cộng hoà xã hội chủ nghĩa Việt Nam"}) {
        EXPECT_TRUE(opens_motto(facts(text))) << text;
        EXPECT_TRUE(detect_national_header(facts(text))) << text;
    }
    EXPECT_TRUE(names_office(facts("UỶ BAN NHÂN DÂN")));
    EXPECT_FALSE(detect_national_header(facts("Kiểm toán viên độc lập")));
}

}  // namespace lumora::wording
