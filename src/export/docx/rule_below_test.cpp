/*
 * Gives take_rule_below a page of one line that carries a rule-below flag, and checks what becomes
 * of the rule: a paragraph of its own, an underline, or neither. The first test varies the gap,
 * the alignment and the flag; the second varies how the rule lies against the text. Both look at
 * the returned value and at `text`, since the call also changes the paragraph it is given.
 */
#include "export/docx/rule_below.h"

#include <gtest/gtest.h>

#include "layout/model/test_lines.h"

namespace lumora::docx {
namespace {

// A pixel is 5 twips, the text 8000 twips wide.
TEST(DocxRuleBelow, TakesItsRoomFromTheGapThatFollows) {
    struct Case {
        const char* flag;
        Align align;
        std::int32_t gap;
        std::int32_t before, after, side;  // of the rule; a side of 0: none
    };
    // The rule is 400 pixels or 2000 twips wide, so each side is (8000 - 2000) / 2 = 3000. In the
    // first three rows `before` and `after` add up to the gap less 35: 47 + 118 = 165 of 200, and
    // 15 + 30 = 45 of 80. A gap of 10 leaves nothing for either.
    const Case cases[] = {
        {"rule-below:1000.0,260.0,1400.0,264.0", Align::Center, 200, 47, 118, 3000},
        {"rule-below:1000.0,240.0,1400.0,244.0", Align::Center, 200, 0, 165, 3000},
        {"rule-below:1000.0,260.0,1400.0,264.0", Align::Center, 80, 15, 30, 3000},
        {"rule-below:1000.0,260.0,1400.0,264.0", Align::Center, 10, 0, 0, 3000},
        {"rule-below:1000.0,260.0,1400.0,264.0", Align::Justified, 200, 0, 0, 0},
        {"rule-below:1000.0,260.0", Align::Center, 200, 0, 0, 0},
        {"bold", Align::Center, 200, 0, 0, 0},
    };
    for (const Case& c : cases) {
        const Page page = layout::page_of({layout::text_line("Hạnh phúc", 900, 200, 1500, {c.flag})});
        const layout::ParagraphBlock block{.box = {900, 200, 1500, 250}, .line_spacing = 240};
        Paragraph text{.align = c.align, .keep_with_next = false, .spacing = Spacing{0, c.gap}};
        const auto rule = take_rule_below(page, block, 8000, 5, text);
        ASSERT_EQ(rule.has_value(), c.side > 0) << c.flag;
        // Where no rule is made, the gap must stay as it was.
        if (!rule) {
            EXPECT_EQ(text.spacing->after, c.gap) << c.flag;
            continue;
        }
        EXPECT_TRUE(text.keep_with_next);
        EXPECT_EQ(text.spacing->after, c.before) << c.flag;
        EXPECT_EQ(rule->spacing->after, c.after) << c.flag;
        EXPECT_EQ(rule->indent->left, c.side) << c.flag;
        EXPECT_EQ(rule->indent->right, c.side) << c.flag;
    }
}

TEST(DocxRuleBelow, UnderlinesTextThatTheRuleTouches) {
    struct Case {
        const char* flag;
        bool underline;
    };
    // The text box runs from 900 to 1500 and down to 250. The first rule lies inside it along 580
    // of its 600 pixels, the second begins 6 pixels below it, and the third has only 200 pixels of
    // its length.
    for (const Case& c : {Case{"rule-below:910.0,243.0,1490.0,247.0", true},
                          Case{"rule-below:910.0,256.0,1490.0,260.0", false},
                          Case{"rule-below:1100.0,243.0,1300.0,247.0", false}}) {
        const Page page = layout::page_of({layout::text_line("Điều 1", 900, 200, 1500, {c.flag})});
        const layout::ParagraphBlock block{.box = {900, 200, 1500, 250}};
        Paragraph text{.spacing = Spacing{}, .runs = {{{}, "Điều 1"}}};
        // An underline is no paragraph, so the first case returns none as well.
        EXPECT_FALSE(take_rule_below(page, block, 8000, 5, text));
        EXPECT_EQ(text.runs[0].style.underline, c.underline) << c.flag;
    }
}

}  // namespace
}  // namespace lumora::docx
