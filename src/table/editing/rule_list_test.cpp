#include "table/editing/rule_list.h"

#include <gtest/gtest.h>

#include <limits>

namespace lumora::table {
namespace {

TEST(RuleList, JoinsAndCutsRules) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    struct Case {
        const char* name;
        std::vector<TableRule> rules;
        TableRule segment;
        bool erase;
        std::vector<TableRule> expected;
    };
    const Case cases[] = {
        {"joins a touching rule",
         {{true, 102, 50.05f, 80}},
         {true, 100, 10, 50},
         false,
         {{true, 100, 10, 80}}},
        {"too far beside",
         {{true, 103, 50, 80}},
         {true, 100, 10, 50},
         false,
         {{true, 100, 10, 50}, {true, 103, 50, 80}}},
        {"other direction",
         {{false, 100, 10, 50}},
         {true, 100, 10, 50},
         false,
         {{false, 100, 10, 50}, {true, 100, 10, 50}}},
        {"cuts the middle out",
         {{false, 5, 0, 100}, {false, 9, 0, 9}},
         {false, 5, 40, 60},
         true,
         {{false, 9, 0, 9}, {false, 5, 0, 40}, {false, 5, 60, 100}}},
        {"only touches", {{false, 5, 0, 40}}, {false, 5, 40, 60}, true, {{false, 5, 0, 40}}},
        {"not finite", {{false, 5, 0, 40}}, {false, 5, 0, infinity}, true, {{false, 5, 0, 40}}},
    };
    for (const Case& c : cases) {
        std::vector<TableRule> rules = c.rules;
        merge_rule_segment(rules, c.segment, c.erase);
        EXPECT_EQ(rules, c.expected) << c.name;
    }
}

}  // namespace
}  // namespace lumora::table
