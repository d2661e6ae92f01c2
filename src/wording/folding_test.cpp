#include "wording/folding.h"

#include <gtest/gtest.h>

namespace lumora::wording {

TEST(Folding, GivesBothSpellingsOneForm) {
    const std::pair<const char*, const char*> cases[] = {
        {"Cộng hoà, Uỷ ban", "CỘNG HÒA, ỦY BAN"},
        {"HOÁ ĐƠN SỐ 5", "HÓA ĐƠN SỐ 5"},
        {"Thuý", "THÚY"},
        {"HOÀN THUẾ", "HOÀN THUẾ"},
        {"Quý I, thủ quỹ", "QUÝ I, THỦ QUỸ"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(folded(text), expected);
    EXPECT_EQ(usual_spelling("Hoá"), "hóa");
    EXPECT_EQ(usual_spelling("QUÝ"), "quý");
}

}  // namespace lumora::wording
