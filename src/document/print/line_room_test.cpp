/*
 * Checks that the width lies in the stretch that most lines share, that one disagreeing line is
 * outvoted, and that lines far from the expected width, or no lines, give none.
 */
#include "document/print/line_room.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

namespace lumora::document {
namespace {

TEST(LineRoom, FindsTheWidthThatMostLinesAgreeOn) {
    constexpr float open = std::numeric_limits<float>::infinity();
    struct Case {
        const char* name;
        std::vector<LineRoom> lines;
        float from, to;  // where the width must lie; 1000 was expected
    };
    const Case cases[] = {
        {"all agree", {{970, 1030}, {985, 1060}, {300, open}}, 985, 1030},
        {"a little wider than expected", {{1010, 1050}, {1004, 1020}}, 1010, 1020},
        {"one misread line", {{970, 1030}, {960, 1010}, {1040, 1060}, {950, 1020}}, 970, 1010},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const float width = find_common_width(c.lines, 1000).value();
        EXPECT_GE(width, c.from);
        EXPECT_LE(width, c.to);
    }
    // With 1000 expected only 940 to 1060 is searched; 400 ends below it and 1500 begins above it,
    // so neither line leaves an edge.
    const LineRoom far_off[] = {{200, 400}, {1500, 1600}};
    EXPECT_FALSE(find_common_width(far_off, 1000));
    EXPECT_FALSE(find_common_width({}, 1000));
}

}  // namespace
}  // namespace lumora::document
