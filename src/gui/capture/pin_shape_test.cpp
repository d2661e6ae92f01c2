#include "gui/capture/pin_shape.h"

#include <gtest/gtest.h>

namespace lumora::gui {
namespace {

TEST(PinShape, CollapsedBarFollowsTheDensityOfTheScreen) {
    struct Case {
        double density;
        QSize bar;
    };
    for (const auto& [density, bar] : {Case{1, {224, 30}}, Case{1.5, {302, 41}}, Case{2, {302, 41}}}) {
        PinShape pin({400, 200}, density);
        pin.zoom(1);
        pin.toggle_collapsed();
        EXPECT_EQ(pin.size(), bar);
        pin.zoom(3);
        EXPECT_FALSE(pin.edges_at({0, 0}));
        pin.toggle_collapsed();
        EXPECT_EQ(pin.size(), QSize(448, 224)) << "the size before";
    }
}

TEST(PinShape, KeepsItsProportionsAndTheOppositeEdge) {
    struct Case {
        const char* name;
        Qt::Edges dragged;
        QRect frame, expected;
    };
    const Case cases[] = {
        {"bottom", Qt::BottomEdge, {50, 60, 400, 300}, {50, 60, 600, 300}},
        {"left", Qt::LeftEdge, {-50, 60, 500, 200}, {-50, 60, 500, 250}},
        {"top", Qt::TopEdge, {50, 10, 400, 250}, {50, 10, 500, 250}},
        {"top left corner", Qt::TopEdge | Qt::LeftEdge, {250, 100, 200, 160}, {250, 160, 200, 100}},
        {"far out", Qt::RightEdge | Qt::BottomEdge, {0, 0, 9000, 9000}, {0, 0, 3840, 1920}},
        {"to nothing", Qt::RightEdge, {0, 0, 3, 200}, {0, 0, 128, 64}},
    };
    const PinShape pin({400, 200}, 1);
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(pin.fit(c.frame, c.dragged), c.expected);
    }
}

TEST(PinShape, SmallPicturesCanBeHeldAndLargeOnesStayNearTheScreen) {
    PinShape small({10, 10}, 1);
    EXPECT_EQ(small.size(), QSize(48, 32));
    PinShape large({3000, 1500}, 1);
    large.zoom(100);
    EXPECT_EQ(large.size(), QSize(3840, 1920));
    large.zoom(-100);
    EXPECT_EQ(large.size(), QSize(600, 300));
    large.reset();
    EXPECT_EQ(large.size(), QSize(3000, 1500));
}

}  // namespace
}  // namespace lumora::gui
