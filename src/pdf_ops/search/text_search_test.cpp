#include "pdf_ops/search/text_search.h"

#include <gtest/gtest.h>

namespace lumora::pdf_ops {
namespace {

TEST(TextSearch, FindsEveryPlace) {
    const SourceRect first{0.1f, 0.1f, 0.2f, 0.2f}, second{0.3f, 0.05f, 0.4f, 0.15f},
        third{0.5f, 0.05f, 0.6f, 0.15f};
    const std::vector<PdfTextSpan> words = {{"Hợp", {0.1f, 0.1f, 0.2f, 0.2f}},
                                            {"ĐỒNG", {0.3f, 0.05f, 0.4f, 0.15f}},
                                            {"aaa", {0.5f, 0.05f, 0.6f, 0.15f}}};
    const PageSearchText page = build_page_search_text(words);
    ASSERT_EQ(page.text, "hợp đồng aaa");

    struct Case {
        const char* name;
        std::string query;
        std::size_t limit;
        std::vector<SourceRect> rects;
        bool more;
    };
    const Case cases[] = {
        {"other case, decomposed", "HO\u031B\u0323P", 9, {first}, false},
        {"across two words", "p đ", 9, {{first.x0, second.y0, second.x1, first.y1}}, false},
        {"from the space between two words", " đ", 9, {second}, false},
        {"overlapping", "aa", 9, {third, third}, false},
        {"more than fit", "a", 2, {third, third}, true},
        {"exactly as many as fit", "aa", 2, {third, third}, false},
        {"nothing asked for", "", 9, {}, false},
        {"longer than the page", "hợp đồng aaaa", 9, {}, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<PageSearchHit> hits;
        EXPECT_EQ(find_text_matches_in_page(page, 4, normalize_search_text(c.query), hits, c.limit), c.more);
        std::vector<PageSearchHit> expected;
        for (const SourceRect& rect : c.rects) expected.push_back({rect, 4});
        EXPECT_EQ(hits, expected);
    }
}

}  // namespace
}  // namespace lumora::pdf_ops
