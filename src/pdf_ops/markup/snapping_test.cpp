/*
 * Pins down with fixed drags what a mark snaps to and what it becomes where no word is near. The
 * first tests hand made-up word boxes to the snapping functions and compare rectangles in
 * fractions of the page. The last one works in the pixels of a picture: it straightens drags, then
 * builds annotations from lines. PageWords holds only spans, so the boxes live in named locals
 * that outlast the calls.
 */
#include "pdf_ops/markup/snapping.h"

#include <gtest/gtest.h>

#include "pdf_ops/markup/markup_drag.h"

namespace lumora::pdf_ops {
namespace {

// The sizes must agree before the loop indexes both. A failed ASSERT leaves only this helper, and
// the calling test goes on.
void expect_near(const std::vector<NormRect>& found, const std::vector<NormRect>& expected) {
    ASSERT_EQ(found.size(), expected.size());
    for (std::size_t i = 0; i < found.size(); ++i) {
        EXPECT_NEAR(found[i].x0, expected[i].x0, 0.00001);
        EXPECT_NEAR(found[i].y0, expected[i].y0, 0.00001);
        EXPECT_NEAR(found[i].x1, expected[i].x1, 0.00001);
        EXPECT_NEAR(found[i].y1, expected[i].y1, 0.00001);
    }
}

// Three lines of four words in each of two columns; every line has a key of its own.
std::vector<TextBox> two_columns() {
    // The order is column, line, word: places 0 to 3 are the first line on the left, 4 to 7 the
    // second, and the right column begins at place 12 with x 0.55.
    std::vector<TextBox> boxes;
    for (std::uint64_t column = 0; column < 2; ++column)
        for (std::uint64_t line = 0; line < 3; ++line)
            for (int word = 0; word < 4; ++word) {
                const float x = 0.1f + 0.45f * static_cast<float>(column) + 0.08f * static_cast<float>(word);
                const float y = 0.1f + 0.03f * static_cast<float>(line);
                boxes.push_back({{x, y, x + 0.07f, y + 0.02f}, column * 3 + line});
            }
    return boxes;
}

TEST(SmartMarkup, SelectsWordsLikeText) {
    const std::vector<TextBox> boxes = two_columns();
    struct Case {
        const char* name;
        Point start;
        Point end;
        std::vector<NormRect> expected;
    };
    // The last drag runs from the third word of line one to the second word of line three: line
    // one is marked from 0.26 to its end, line two whole, line three up to 0.25. The right column
    // stays out, though it stands at the same heights.
    const Case cases[] = {
        {"in one word", {0.2f, 0.11f}, {0.22f, 0.11f}, {{0.18f, 0.1f, 0.25f, 0.12f}}},
        {"two words", {0.2f, 0.11f}, {0.3f, 0.112f}, {{0.18f, 0.1f, 0.33f, 0.12f}}},
        {"three lines",
         {0.27f, 0.11f},
         {0.2f, 0.17f},
         {{0.26f, 0.1f, 0.41f, 0.12f}, {0.1f, 0.13f, 0.41f, 0.15f}, {0.1f, 0.16f, 0.25f, 0.18f}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        expect_near(snap_markup_to_text_lines({boxes, {}}, c.start, c.end), c.expected);
        // A drag made backwards must give the same rectangles in the same order.
        expect_near(snap_markup_to_text_lines({boxes, {}}, c.end, c.start), c.expected);
    }
}

TEST(SmartMarkup, StaysInItsBlock) {
    std::vector<TextBox> boxes = two_columns();
    std::vector<std::uint64_t> blocks(boxes.size(), 1);
    for (std::size_t i = 4; i < 8; ++i) blocks[i] = 2;  // the second line
    // Both ends lie in block 1, so the second line, which is in block 2, drops out.
    EXPECT_EQ(snap_markup_to_text_lines({boxes, blocks}, {0.11f, 0.11f}, {0.4f, 0.17f}).size(), 2u);
    // Now the words at both ends have block 0, which holds the drag to nothing, and the second
    // line counts again.
    for (std::size_t i = 0; i < blocks.size(); ++i) blocks[i] = i / 4 == 1 ? 2 : 0;  // no block at all
    EXPECT_EQ(snap_markup_to_text_lines({boxes, blocks}, {0.11f, 0.11f}, {0.4f, 0.17f}).size(), 3u);
}

TEST(SmartMarkup, CutsALineThatCameAsOneBox) {
    const std::vector<TextBox> line = {{{0.1f, 0.1f, 0.9f, 0.12f}, 0}};
    // The box is cut to the drag from left to right but keeps its own height.
    expect_near(snap_markup_to_text_lines({line, {}}, {0.3f, 0.11f}, {0.5f, 0.11f}),
                {{0.3f, 0.1f, 0.5f, 0.12f}});
}

TEST(SmartMarkup, FollowsTheDragWhereThereIsNoText) {
    struct Case {
        const char* name;
        TextMarkKind kind;
        Point start;
        Point end;
        bool free;
        std::vector<NormRect> expected;
    };
    using enum TextMarkKind;
    // A band is 0.018 thick. It lies evenly about the drag for a highlight and ends just above it,
    // at 0.49856 for 0.5, for an underline. A level drag takes its height from the start alone, an
    // upright one its x.
    const Case cases[] = {
        {"click", Highlight, {0.5f, 0.5f}, {0.5f, 0.5f}, false, {{0.491f, 0.491f, 0.509f, 0.509f}}},
        {"click to underline",
         Underline,
         {0.5f, 0.5f},
         {0.5f, 0.5f},
         false,
         {{0.491f, 0.48056f, 0.509f, 0.49856f}}},
        {"level", Underline, {0.2f, 0.5f}, {0.6f, 0.52f}, false, {{0.2f, 0.48056f, 0.6f, 0.49856f}}},
        {"upright", Highlight, {0.2f, 0.5f}, {0.21f, 0.8f}, false, {{0.191f, 0.5f, 0.209f, 0.8f}}},
        {"slanting", Highlight, {0.6f, 0.5f}, {0.2f, 0.8f}, false, {{0.2f, 0.5f, 0.6f, 0.8f}}},
        {"free", Highlight, {0.2f, 0.5f}, {0.6f, 0.52f}, true, {{0.2f, 0.5f, 0.6f, 0.52f}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        expect_near(compute_smart_markup_rects({}, c.kind, c.start, c.end, c.free), c.expected);
    }
}

TEST(MarkupDrag, BecomesWhatTheToolDraws) {
    const Box picture{0, 0, 200, 100};
    const std::vector<TextBox> word = {{{0.25f, 0.25f, 0.5f, 0.5f}, 0}};
    const auto line = [](float x0, float y0, float x1, float y1) { return MarkupLine{{x0, y0}, {x1, y1}}; };
    struct Case {
        const char* name;
        PageWords words;
        MarkupLine drag;
        bool free;
        MarkupDrag expected;
    };
    // In pixels the word covers 50 to 100 across and 25 to 50 down. A nearly level drag takes the
    // y of its start, a nearly upright one the x.
    const Case cases[] = {
        {"too short", {}, line(10, 10, 12.9f, 10), false, {}},
        {"nearly level", {}, line(10, 10, 110, 25), false, line(10, 10, 110, 10)},
        {"nearly upright", {}, line(10, 10, 20, 80), false, line(10, 10, 10, 80)},
        {"slanting", {}, line(10, 10, 50, 50), false, line(10, 10, 50, 50)},
        {"over a word", {word, {}}, line(60, 40, 90, 40), false, std::vector<Box>{{50, 25, 100, 50}}},
        {"free over a word", {word, {}}, line(60, 40, 90, 41), true, line(60, 40, 90, 41)},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_TRUE(straighten_markup_drag(c.words, c.drag.start, c.drag.end, picture, c.free) == c.expected);
    }

    const RgbColor red{255, 0, 0};
    const auto annotate = [&](const MarkupLine& drag, TextMarkKind kind) {
        return build_markup_annotation(drag, kind, red, 1.5f, picture);
    };
    using enum TextMarkKind;
    // The highlight is 14 high about the middle of the drag: 54 and 50 give 52, hence 45 to 59.
    // The ends are put in order from left to right.
    EXPECT_TRUE(annotate(line(160, 54, 100, 50), Highlight) ==
                CaptureAnnotation(TextMarkAnnotation{{{100, 45, 160, 59}}, Highlight, red}));
    // Here 3 - 7 would lie above the picture and is held at 0, while a width of 1 is widened to 4.
    EXPECT_TRUE(annotate(line(10, 3, 11, 3), Highlight) ==
                CaptureAnnotation(TextMarkAnnotation{{{10, 0, 14, 10}}, Highlight, red}));
    EXPECT_TRUE(annotate(line(1, 2, 30, 2), Underline) ==
                CaptureAnnotation(PenAnnotation{{{1, 2}, {30, 2}}, 2, red}));
}

}  // namespace
}  // namespace lumora::pdf_ops
