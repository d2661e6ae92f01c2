#include "gui/capture/region_editing.h"

#include <gtest/gtest.h>

namespace lumora::gui {
namespace {

using Points = std::vector<Point>;

void drag(RegionEditing& editing, const Points& path, float density = 1) {
    editing.press(path.front(), density);
    for (const Point p : path) editing.drag(p, false);
    editing.release(path.back(), false);
}

RegionEditing screen(const Points& first = {}) {
    RegionEditing editing(1920, 1080, [](const PixelRect&) { return std::vector<pdf_ops::TextBox>(); });
    if (!first.empty()) drag(editing, first);
    return editing;
}

TEST(RegionEditing, ChoosesAndChangesTheRegion) {
    const Points chosen{{100, 200}, {500, 400}};
    struct Case {
        const char* name;
        Points before;
        Points path;
        std::optional<PixelRect> expected;
    };
    const Case cases[] = {
        {"from right to left", {}, {{500, 400}, {100, 200}}, {{100, 200, 400, 200}}},
        {"a click chooses nothing", {}, {{500, 400}, {503, 402}}, {}},
        {"four pixels are enough", {}, {{500, 400}, {504, 404}}, {{500, 400, 4, 4}}},
        {"past the edge of the screen", {}, {{1900, 1000}, {2500, 1300}}, {{1900, 1000, 20, 80}}},
        {"the whole screen", {}, {{0, 0}, {1919, 1079}}, {{0, 0, 1920, 1080}}},
        {"along the last row", {}, {{100, 1079}, {300, 1079}}, {{100, 1078, 200, 2}}},
        {"moved, and stopped by the edge", chosen, {{300, 300}, {0, 350}}, {{0, 250, 400, 200}}},
        {"a corner past the opposite one", chosen, {{100, 200}, {550, 200}}, {{500, 200, 50, 200}}},
        {"an edge onto the opposite one", chosen, {{100, 300}, {500, 310}}, {{500, 200, 4, 200}}},
        {"another one", chosen, {{900, 500}, {950, 600}}, {{900, 500, 50, 100}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        RegionEditing editing = screen(c.before);
        drag(editing, c.path);
        EXPECT_EQ(editing.region(), c.expected);
    }
}

TEST(RegionEditing, AStrayClickDoesNotCostWhatWasDrawn) {
    RegionEditing editing = screen({{100, 200}, {500, 400}});
    editing.choose_tool(CaptureTool::Arrow);
    drag(editing, {{150, 250}, {300, 300}});
    editing.choose_tool(CaptureTool::Select);
    drag(editing, {{900, 500}, {903, 502}});
    EXPECT_EQ(editing.region(), (PixelRect{100, 200, 400, 200}));
    EXPECT_EQ(editing.annotations().size(), 1u);
    drag(editing, {{900, 500}, {950, 600}});
    EXPECT_EQ(editing.region(), (PixelRect{900, 500, 50, 100}));
    EXPECT_TRUE(editing.annotations().empty());
}

TEST(RegionEditing, HandlesAreAsEasyToHitOnDenseScreens) {
    const RegionEditing editing = screen({{100, 200}, {500, 400}});
    EXPECT_EQ(editing.handle_at({93, 200}, 1), Handle::TopLeft);
    EXPECT_EQ(editing.handle_at({92, 200}, 1), Handle::None);
    EXPECT_EQ(editing.handle_at({89, 200}, 1.5f), Handle::TopLeft);
    EXPECT_EQ(editing.handle_at({300, 404}, 1), Handle::Bottom);
    EXPECT_EQ(editing.handle_at({300, 300}, 1), Handle::Inside);
}

TEST(RegionEditing, DrawsInsideTheRegionOnly) {
    struct Case {
        const char* name;
        CaptureTool tool;
        Points path;
        std::size_t drawn;
    };
    const Case cases[] = {
        {"frame", CaptureTool::Rectangle, {{150, 250}, {300, 300}}, 1},
        {"two pixels are a slip", CaptureTool::Arrow, {{150, 250}, {152, 250}}, 0},
        {"outside", CaptureTool::Pen, {{700, 250}, {800, 300}}, 0},
        {"a click sets a number", CaptureTool::StepNumber, {{150, 250}}, 1},
        {"highlight without words under it", CaptureTool::Highlight, {{150, 250}, {300, 252}}, 1},
        {"blur", CaptureTool::Pixelate, {{300, 300}, {150, 250}}, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        RegionEditing editing = screen({{100, 200}, {500, 400}});
        editing.choose_tool(c.tool);
        drag(editing, c.path);
        EXPECT_EQ(editing.annotations().size(), c.drawn);
        EXPECT_EQ(editing.region(), (PixelRect{100, 200, 400, 200}));
    }
}

TEST(RegionEditing, NotesOfBlanksAreDropped) {
    RegionEditing editing = screen({{100, 200}, {500, 400}});
    editing.choose_tool(CaptureTool::Text);
    for (const char* text : {"  ", " tiếng Việt "}) {
        editing.press({150, 250}, 1);
        ASSERT_TRUE(editing.note_place());
        editing.write_note(text);
        editing.release({150, 250}, false);
    }
    ASSERT_EQ(editing.annotations().size(), 1u);
    EXPECT_EQ(std::get<TextAnnotation>(editing.annotations()[0]).text, "tiếng Việt");
}

}  // namespace
}  // namespace lumora::gui
