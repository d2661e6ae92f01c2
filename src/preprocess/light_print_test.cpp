#include "preprocess/light_print.h"

#include <gtest/gtest.h>

#include "preprocess/page_test.h"

namespace lumora::preprocess {
namespace {

using namespace test;

TEST(LightPrint, IsLettersOnADarkGround) {
    constexpr Color night = 0x202838, white = 0xffffff, orange = 0xf07814, grey = 0xa0a09c;
    struct Case {
        const char* name;
        RgbImage page = white_page();
        bool light = false;
    };
    Case cases[6] = {{"a title on a dark page", white_page(), true},
                     {"paper"},
                     {"a dark photograph"},
                     {"a dark picture on paper"},
                     {"a title on orange", white_page(), true},
                     {"a creased receipt on grey paper"}};
    fill(cases[0].page, 0, 0, 1240, 1754, night);
    write(cases[0].page, "Hoi thao khoa hoc", 400, 700, 30, 3, white);
    write_prose(cases[1].page);
    fill(cases[2].page, 0, 0, 1240, 1754, night);
    fill(cases[2].page, 300, 900, 500, 400, 0x607080);
    fill(cases[3].page, 0, 0, 1240, 1500, night);
    write(cases[3].page, "Theo de nghi cua Giam doc", 120, 1600);
    fill(cases[4].page, 0, 0, 1240, 1754, orange);
    write(cases[4].page, "Hoi thao khoa hoc", 400, 700, 30, 3, white);
    fill(cases[5].page, 0, 0, 1240, 1754, grey);
    for (int y = 200; y < 1500; y += 40)
        write(cases[5].page, "Theo de nghi cua Giam doc", 120, y, 16, 2, 0x888884);
    fill(cases[5].page, 300, 0, 8, 1754, white);
    for (const Case& c : cases) EXPECT_EQ(is_light_on_dark(to_gray(c.page)), c.light) << c.name;
}

}  // namespace
}  // namespace lumora::preprocess
