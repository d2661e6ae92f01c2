#include "gui/drawing/draw_annotations.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "gui/drawing/annotation_list.h"

namespace lumora::gui {
namespace {

constexpr RgbColor red{220, 38, 38};

std::array<int, 3> pixel(const RgbImage& image, std::uint32_t x, std::uint32_t y) {
    const auto* p = image.row(y).data() + std::size_t{3} * x;
    return {p[0], p[1], p[2]};
}

TEST(DrawAnnotations, PutsEachKindWhereItWasDrawn) {
    struct Case {
        const char* name;
        CaptureAnnotation annotation;
        PixelRect inside;  // of the part: something is drawn in it, and nothing outside
    };
    // The part begins at (100, 50) of the picture.
    const Case cases[] = {
        {"arrow", ArrowAnnotation{{110, 70}, {160, 70}, 3, red}, {6, 10, 56, 22}},
        {"frame", RectangleAnnotation{{160, 90}, {120, 60}, 2, red}, {18, 8, 45, 35}},
        {"pen", PenAnnotation{{{110, 60}, {130, 80}}, 3, red}, {7, 7, 27, 27}},
        {"highlight", TextMarkAnnotation{{{110, 60, 150, 75}}, TextMarkKind::Highlight, red}, {9, 9, 43, 18}},
        {"note", TextAnnotation{"chữ", {110, 60}, 18, red}, {6, 6, 40, 32}},
        {"step", StepNumberAnnotation{{130, 80}, 7, red}, {15, 15, 31, 31}},
        {"frame elsewhere", RectangleAnnotation{{0, 0}, {50, 20}, 2, red}, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        RgbImage part = *RgbImage::create(80, 60);
        draw_annotations(part, {100, 50}, {{c.annotation}});
        int inside = 0, outside = 0;
        for (int y = 0; y < 60; ++y)
            for (int x = 0; x < 80; ++x) {
                if (pixel(part, x, y) == std::array{255, 255, 255}) continue;
                const bool within = x >= c.inside.x && x < c.inside.x + c.inside.width && y >= c.inside.y &&
                                    y < c.inside.y + c.inside.height;
                ++(within ? inside : outside);
            }
        EXPECT_EQ(inside > 0, !c.inside.empty());
        EXPECT_EQ(outside, 0);
    }
}

TEST(DrawAnnotations, BlurLeavesNothingToRead) {
    RgbImage part = *RgbImage::create(40, 20, 0);
    for (std::uint32_t y = 0; y < 20; ++y)
        for (std::uint32_t x = 0; x < 40; x += 2) std::fill_n(part.row(y).data() + 3 * x, 3, 255);
    // Corners in any order, and one beyond the picture.
    draw_annotations(part, {10, 10}, {{PixelateAnnotation{90, 90, 18, 10, 8}}});
    EXPECT_EQ(pixel(part, 6, 0)[0], 255);
    EXPECT_EQ(pixel(part, 7, 0)[0], 0);
    for (std::uint32_t x = 8; x < 40; ++x) EXPECT_EQ(pixel(part, x, 19)[0], 127);
}

TEST(AnnotationList, GivesAnUndoneStepNumberAgain) {
    AnnotationList list;
    for (int i = 0; i < 3; ++i) list.add_step_number({}, red);
    EXPECT_TRUE(list.undo());
    list.add_step_number({}, red);
    EXPECT_EQ(std::get<StepNumberAnnotation>(list.items().back()).number, 3u);
    list.clear();
    EXPECT_FALSE(list.undo());
    list.add_step_number({}, red);
    EXPECT_EQ(std::get<StepNumberAnnotation>(list.items().back()).number, 1u);
}

}  // namespace
}  // namespace lumora::gui
