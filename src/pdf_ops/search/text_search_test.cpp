#include "pdf_ops/search/text_search.h"

#include <gtest/gtest.h>

namespace lumora::pdf_ops {
namespace {

TEST(TextSearch, FindsEveryPlace) {
    const std::vector<PdfTextSpan> spans = {
        {"Hợp", {0.1f, 0.1f, 0.2f, 0.2f}}, {"", {0, 0, 1, 1}}, {"ĐỒNG aaa", {0.3f, 0.05f, 0.6f, 0.15f}}};
    const SourceRect first{0.1f, 0.1f, 0.2f, 0.2f}, second{0.3f, 0.05f, 0.6f, 0.15f};
    const PageSearchText page = build_page_search_text(spans);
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
        {"across two pieces", "p đ", 9, {{0.1f, 0.05f, 0.6f, 0.2f}}, false},
        {"from the space between two pieces", " đ", 9, {second}, false},
        {"overlapping", "aa", 9, {second, second}, false},
        {"more than fit", "a", 2, {second, second}, true},
        {"exactly as many as fit", "aa", 2, {second, second}, false},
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
