#include "recognition/table_signs.h"

#include <gtest/gtest.h>

#include "store/page_drawer.h"

namespace lumora::recognition {
namespace {

TEST(TableSigns, TellRunningTextFromWhatMayBeATable) {
    struct Case {
        const char* name;
        std::vector<std::vector<float>> rows;  // where the texts of each row begin
        bool ruled;
        TableSigns expected;
        const char* text = "chữ";
    };
    const std::vector<float> one{20}, two{20, 220}, three{20, 150, 280};
    const Case cases[] = {
        {"prose", {one, one, one, one, one}, false, TableSigns::None},
        {"prose with a page number", {one, two, one, one}, false, TableSigns::None},
        {"a form with one text in each row", {one, one, one, one}, true, TableSigns::Some},
        {"letterhead", {two, two, two, one, one}, false, TableSigns::None},
        {"sums below prose", {one, one, one, two, two}, false, TableSigns::Some, "1.250.000"},
        {"three columns below prose", {one, one, one, three, three}, false, TableSigns::Columns},
        {"names and offices", {two, two, two, two, one}, false, TableSigns::Columns},
        {"newspaper", {two, two, two, two}, false, TableSigns::None, "Sách quá hạn được nhắc bằng tin nhắn"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        lumora::testing::PageDrawer page(420, 200);
        for (std::size_t row = 0; row < c.rows.size(); ++row)
            for (const float x : c.rows[row]) {
                const auto y = static_cast<float>(20 + 30 * row);
                page.text(c.text, {x, y, x + 100, y + 20});
                page.fill(static_cast<int>(x), static_cast<int>(y), static_cast<int>(x) + 2,
                          static_cast<int>(y) + 20, lumora::testing::black);
            }
        for (int y = 10; c.ruled && y < 150; y += 5)  // dashes
            page.fill(140, y, 141, y + 3, lumora::testing::black);
        EXPECT_EQ(find_table_signs(to_gray(page.image()), page.lines()), c.expected);
    }
}

}  // namespace
}  // namespace lumora::recognition
