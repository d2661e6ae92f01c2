#include "store/page_list.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

using Ids = std::vector<std::uint64_t>;

PageList pages_with(std::uint64_t count) {
    return share_pages(new_pdf_document(1, "a.pdf", count).slots);
}

Ids ids(const PageList& pages) {
    Ids result;
    for (const SlotPointer& page : pages) result.push_back(page->slot_id);
    return result;
}

TEST(PageList, MovesPagesAsOneBlock) {
    struct Case {
        const char* name;
        std::uint64_t count;
        PagePositions pages;
        std::size_t target;
        std::optional<PagePositions> now;
        Ids order;
    };
    const Case cases[] = {
        {"back", 7, {0, 1, 5}, 4, PagePositions{2, 3, 4}, {3, 4, 1, 2, 6, 5, 7}},
        {"past the end", 3, {0}, 99, PagePositions{2}, {2, 3, 1}},
        {"between others", 6, {1, 3}, 5, PagePositions{3, 4}, {1, 3, 5, 2, 4, 6}},
        {"where it is", 3, {0}, 1, {}, {1, 2, 3}},
        {"all", 2, {0, 1}, 0, {}, {1, 2}},
        {"none", 2, {}, 1, {}, {1, 2}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        PageList pages = pages_with(c.count);
        EXPECT_EQ(move_page_slots(pages, c.pages, c.target), c.now);
        EXPECT_EQ(ids(pages), c.order);
    }
}

TEST(PageList, InsertsCopiesAndRemoves) {
    PageList pages = pages_with(3);
    std::uint64_t next = 4;
    EXPECT_EQ(duplicate_page_slots(pages, {0, 2}, [&] { return next++; }), (PagePositions{1, 4}));
    EXPECT_EQ(ids(pages), (Ids{1, 4, 2, 3, 5}));
    EXPECT_EQ(insert_page_slots(pages, 99, pages_with(2)), (PagePositions{5, 6}));
    EXPECT_FALSE(remove_page_slots(pages, {0, 1, 2, 3, 4, 5, 6}));
    EXPECT_FALSE(remove_page_slots(pages, {7}));
    EXPECT_TRUE(remove_page_slots(pages, {0, 5, 6}));
    EXPECT_EQ(ids(pages), (Ids{4, 2, 3, 5}));
}

TEST(PageList, TurnsAPageWithAllThatLiesOnIt) {
    constexpr NormRect rect{0.125f, 0.25f, 0.5f, 0.375f};
    PageSlot slot;
    slot.redactions = {{.id = 1, .rect = rect}};
    slot.text_marks = {{.id = 2, .rects = {rect}}};
    slot.signatures = {{.id = 3, .rect = rect}};
    const PageSlot turned = turn_page_slot(slot, 1);
    constexpr NormRect expected{0.625f, 0.125f, 0.75f, 0.5f};
    EXPECT_EQ(turned.redactions[0].rect, expected);
    EXPECT_EQ(turned.text_marks[0].rects[0], expected);
    EXPECT_EQ(turned.text_marks[0].rotation, 1);
    EXPECT_EQ(turned.signatures[0].rect, expected);
    EXPECT_EQ(turned.signatures[0].rotation, 1);
    EXPECT_EQ(turn_page_slot(turned, 3), slot);
}

}  // namespace
}  // namespace lumora
