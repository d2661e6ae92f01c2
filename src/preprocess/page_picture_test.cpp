#include "preprocess/page_picture.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace lumora::preprocess {
namespace {

// As the turned headings of narrow columns: what is left out is no hole in their ground, with rules around
// it.
TEST(PagePicture, FindsRulesWithoutTheLightLettersOfADarkHead) {
    GrayImage page = GrayImage::create(800, 600, 255).value();
    for (std::uint32_t y = 100; y < 300; ++y) std::ranges::fill(page.row(y).subspan(100, 600), 60);
    const Box text{380, 120, 420, 299};
    const DrawnRules rules = PagePicture(std::move(page)).find_rules_without({&text, 1});
    EXPECT_TRUE(std::ranges::none_of(
        rules.vertical, [](const RuleSegment& rule) { return rule.pos > 200 && rule.pos < 600; }));
}

}  // namespace
}  // namespace lumora::preprocess
