#include "ocr/rows/rule_below.h"

#include <gtest/gtest.h>

namespace lumora::ocr {
namespace {

Row row(int left, int right, int baseline) {
    return {.left = left, .right = right, .top = baseline - 30, .bottom = baseline, .height = 30};
}

TEST(RuleBelow, TellsTheRulesOfOfficialDocumentsFromOthers) {
    const Blob motto_rule{1000, 212, 1400, 215}, short_rule{1150, 212, 1250, 215};
    const Row motto = row(1000, 1400, 200);
    struct Case {
        const char* what;
        std::vector<Row> rows;  // the first one is asked about
        Rules rules;
        bool found;
    };
    const Case cases[] = {
        {"as long as the motto", {motto}, {{motto_rule}, {}}, true},
        {"touches the letters", {motto}, {{{1000, 199, 1400, 203}}, {}}, true},
        {"through the letters", {motto}, {{{1000, 184, 1400, 187}}, {}}, false},
        {"short, with a date further down", {motto, row(950, 1450, 270)}, {{short_rule}, {}}, true},
        {"longer than the last line of a subject",
         {row(1120, 1280, 200), row(900, 1500, 155)},
         {{{1050, 212, 1350, 215}}, {}},
         true},
        {"below a line with room for a number",
         {row(800, 1100, 200), row(1300, 1600, 203)},
         {{{1100, 212, 1300, 215}}, {}},
         true},
        {"a little aside below a long line", {row(600, 1800, 200)}, {{{1000, 212, 1300, 215}}, {}}, true},
        {"close above a table", {motto}, {{short_rule, {200, 260, 2200, 263}}, {}}, true},
        {"from margin to margin", {motto}, {{{200, 212, 2200, 215}}, {}}, false},
        {"below some words of a line", {motto}, {{{1000, 212, 1150, 215}}, {}}, false},
        {"far below", {motto}, {{{1150, 290, 1250, 293}}, {}}, false},
        {"below the next line", {motto, row(1000, 1400, 245)}, {{{1000, 252, 1400, 255}}, {}}, false},
        {"the side of a cell meets it", {motto}, {{motto_rule}, {{1398, 100, 1401, 215}}}, false},
        {"double, below a sum", {motto}, {{motto_rule, {1000, 220, 1400, 223}}, {}}, false},
    };
    for (const Case& c : cases)
        EXPECT_EQ(find_rule_below(c.rows.front(), c.rows, c.rules).has_value(), c.found) << c.what;
}

}  // namespace
}  // namespace lumora::ocr
