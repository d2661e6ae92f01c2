#include "layout/paragraphs/reading_order.h"

#include <gtest/gtest.h>

namespace lumora::layout {

TEST(ReadingOrder, FollowsColumnsAndRows) {
    using Order = std::vector<std::size_t>;
    struct Case {
        const char* name;
        std::vector<Box> boxes;
        Order expected;
    };
    const Case cases[] = {
        {"no boxes", {}, {}},
        {"side by side, wide gap", {{600, 0, 900, 30}, {0, 0, 300, 30}}, {1, 0}},
        {"side by side, narrow gap", {{310, 2, 600, 32}, {0, 0, 300, 30}}, {1, 0}},
        {"in two columns, one above the other", {{0, 100, 300, 130}, {600, 0, 900, 30}}, {1, 0}},
        {"two columns",
         {{0, 0, 400, 30}, {500, 0, 900, 30}, {0, 40, 400, 70}, {500, 40, 900, 70}},
         {0, 2, 1, 3}},
        {"title and closing line close to two columns",
         {{500, 40, 900, 70},
          {0, 120, 900, 150},
          {0, 40, 400, 70},
          {500, 80, 900, 110},
          {0, 80, 400, 110},
          {0, 0, 900, 30}},
         {5, 2, 4, 0, 3, 1}},
        {"a box across the gap holds the columns together",
         {{0, 0, 400, 30}, {500, 0, 900, 30}, {350, 40, 550, 70}, {0, 80, 400, 110}, {500, 80, 900, 110}},
         {0, 1, 2, 3, 4}},
    };
    for (const Case& c : cases) EXPECT_EQ(compute_reading_order_all(c.boxes), c.expected) << c.name;
}

}  // namespace lumora::layout
