#include "base/rows.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

std::vector<Box> lines(int count, float top, float step) {
    std::vector<Box> boxes;
    for (int i = 0; i < count; ++i) {
        const float y = top + step * static_cast<float>(i);
        boxes.push_back({0, y, 100, y + 20});
    }
    return boxes;
}

TEST(Rows, TellColumnsOfTheirOwn) {
    std::vector<Box> amounts = lines(36, 0, 60);
    for (std::size_t i = 12; i < amounts.size(); ++i) amounts[i] = amounts[i % 12];
    struct Case {
        const char* name;
        std::vector<std::vector<Box>> columns;
        bool apart;
    };
    const Case cases[] = {
        {"a table", {lines(12, 0, 30), lines(12, 2, 30)}, false},
        {"names on two lines beside three amounts each", {lines(24, 0, 30), amounts}, false},
        {"a list beside a text", {lines(12, 0, 41), lines(18, 5, 27)}, true},
        {"a form on a bad copy, whose lines are a quarter of their height off",
         {lines(7, 0, 50),
          {{0, 0, 90, 20},
           {0, 54.5f, 90, 74.5f},
           {0, 95.5f, 90, 115.5f},
           {0, 154, 90, 174},
           {0, 200, 90, 220},
           {0, 245.5f, 90, 265.5f},
           {0, 300, 90, 320}}},
         false},
        {"a letterhead", {lines(3, 0, 41), lines(4, 5, 27)}, false},
        {"texts below each other", {lines(12, 0, 30), lines(12, 600, 41)}, false},
        {"three columns, two of them level", {lines(24, 0, 41), lines(36, 5, 27), lines(12, 5, 27)}, true},
        {"nothing on one side", {lines(12, 0, 30), {}}, false},
    };
    for (const Case& c : cases) EXPECT_EQ(stand_apart(c.columns), c.apart) << c.name;
}

}  // namespace
}  // namespace lumora
