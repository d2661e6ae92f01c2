#include "layout/regions/detections.h"

#include <gtest/gtest.h>

#include <limits>

namespace lumora::layout {
namespace {

std::vector<std::string> ids(const std::vector<LayoutRegion>& regions) {
    std::vector<std::string> result;
    for (const LayoutRegion& region : regions) result.push_back(region.id);
    return result;
}

}  // namespace

TEST(Detections, BecomeRegions) {
    std::vector<Detection> rows = {
        {2, .90f, 100, 100, 900, 200}, {2, .70f, 100, 105, 900, 205}, {8, .55f, 100, 300, 1200, 600},
        {2, .60f, 150, 350, 500, 400}, {1, .44f, 100, 700, 300, 900}, {16, .31f, 600, 700, 800, 900},
        {23, .99f, 0, 0, 500, 500},    {-1, .80f, 100, 20, 600, 60},  {0, .95f, 100, 100, 900, 200},
    };
    const std::vector<std::string> expected = {"layout_paragraph_title_6", "layout_text_0",
                                               "layout_paragraph_title_5", "layout_table_2", "layout_seal_4"};
    const auto regions = regions_from_detections(rows, 1000, 1400);
    EXPECT_EQ(ids(regions), expected);
    EXPECT_EQ(regions[3].polygon, box_polygon({100, 300, 1000, 600}));
    EXPECT_EQ(regions[3].role, LayoutRole::Table);

    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    rows.push_back({2, nan, 100, 1000, 900, 1200});
    rows.push_back({1e30f, .9f, 100, 1000, 900, 1200});
    EXPECT_EQ(ids(regions_from_detections(rows, 1000, 1400)), expected);
}

TEST(Detections, LimitsAreExact) {
    const auto kept = [](const std::vector<Detection>& rows) {
        return regions_from_detections(rows, 1000, 1000).size();
    };
    EXPECT_EQ(kept({{1, .45f, 0, 0, 100, 100}}), 1u);
    EXPECT_EQ(kept({{8, .3f, 0, 0, 100, 100}}), 1u);
    EXPECT_EQ(kept({{2, .39f, 0, 0, 100, 100}}), 0u);
    EXPECT_EQ(kept({{2, .9f, 10, 0, 15, 100}}), 0u);
    EXPECT_EQ(kept({{2, .9f, 10, 0, 15.5f, 100}}), 1u);
    // Exactly half shared, exactly 70 % inside.
    EXPECT_EQ(kept({{8, .9f, 0, 0, 100, 100}, {8, .8f, 0, 0, 100, 50}}), 2u);
    EXPECT_EQ(kept({{8, .9f, 0, 0, 70, 100}, {2, .9f, 0, 0, 100, 100}}), 2u);
    // A table that is much weaker than the paragraph doesn't swallow it.
    EXPECT_EQ(kept({{8, .55f, 0, 0, 500, 500}, {2, .6f, 10, 10, 100, 100}}), 1u);
    EXPECT_EQ(kept({{8, .45f, 0, 0, 500, 500}, {2, .6f, 10, 10, 100, 100}}), 2u);
}

}  // namespace lumora::layout
