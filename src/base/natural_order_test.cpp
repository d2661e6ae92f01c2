#include "base/natural_order.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

TEST(NaturalOrder, CountsLikePeople) {
    const std::pair<std::string_view, std::string_view> ascending[] = {
        {"page2.pdf", "page10.pdf"},
        {"scan 9", "Scan 10"},
        {"file2", "file02"},
        {"7", "07"},
        {"07", "007"},
        {"2a", "a2"},
        {"aa", "Ab"},
        {"scan 9", "Scan 10"},
        {"É", "é"},
        {"a99999999999999999999998", "a99999999999999999999999"},
        {"a", "ab"},
        {"Trang 9", "trang 10"},
    };
    for (const auto& [a, b] : ascending) {
        EXPECT_TRUE(compare_names_naturally(a, b) < 0) << a << " " << b;
        EXPECT_TRUE(compare_names_naturally(b, a) > 0) << a << " " << b;
        EXPECT_TRUE(compare_names_naturally(a, a) == 0) << a;
    }
    EXPECT_TRUE(compare_paths_naturally("b/2.png", "a/10.png") < 0);
    EXPECT_TRUE(compare_paths_naturally("a/1.png", "b/1.png") < 0);
}

}  // namespace
}  // namespace lumora
