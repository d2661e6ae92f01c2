#include "preprocess/light_print.h"

#include <gtest/gtest.h>

#include "preprocess/page_test.h"

namespace lumora::preprocess {
namespace {

using namespace test;

TEST(LightPrint, IsLettersOnADarkGround) {
    constexpr Color night = 0x202838, white = 0xffffff;
    struct Case {
        const char* name;
        RgbImage page = white_page();
        bool light = false;
    };
    Case cases[4] = {{"a title on a dark page", white_page(), true},
                     {"paper"},
                     {"a dark photograph"},
                     {"a dark picture on paper"}};
    fill(cases[0].page, 0, 0, 1240, 1754, night);
    write(cases[0].page, "Hoi thao khoa hoc", 400, 700, 30, 3, white);
    write_prose(cases[1].page);
    fill(cases[2].page, 0, 0, 1240, 1754, night);
    fill(cases[2].page, 300, 900, 500, 400, 0x607080);
    fill(cases[3].page, 0, 0, 1240, 1500, night);
    write(cases[3].page, "Theo de nghi cua Giam doc", 120, 1600);
    for (const Case& c : cases) EXPECT_EQ(is_light_on_dark(to_gray(c.page)), c.light) << c.name;
}

}  // namespace
}  // namespace lumora::preprocess
