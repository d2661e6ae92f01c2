/*
 * Checks where the motto is found by comparing the text in front of it, or "none" if there is no
 * motto to split off.
 */
#include "layout/wording/motto.h"

#include <gtest/gtest.h>

namespace lumora::layout {

TEST(Motto, IsFoundBehindOtherText) {
    const auto before = [](std::string_view text) {
        const auto at = find_motto_after_text(text);
        return at ? std::string(text.substr(0, *at)) : "none";
    };
    EXPECT_EQ(before("UBND TỈNH X CỘNG HÒA XÃ HỘI"), "UBND TỈNH X ");
    EXPECT_EQ(before("Sở Y tế Cộng hoa xã hội"), "Sở Y tế ");
    EXPECT_EQ(before("Cộng hòa xã hội"), "none");
    EXPECT_EQ(before("Căn cứ Hiến pháp nước Cộng hòa xã hội chủ nghĩa Việt Nam"), "none");
    // The no-break space must be trimmed like a plain one for the word before it to be noticed.
    EXPECT_EQ(before("Nhà  Nước\u00A0CỘNG HÒA"), "none");
    // Upper-casing lengthens these letters.
    EXPECT_EQ(before("ŉ ﬃ ệ CỘNG HÒA"), "ŉ ﬃ ệ ");
}

}  // namespace lumora::layout
