#include "preprocess/red_seal.h"

#include <gtest/gtest.h>

#include "preprocess/page_sketch.h"
#include "preprocess/page_test.h"

namespace lumora::preprocess {
namespace {

using namespace test;

// As ink on paper: a pixel is as dark as what was there and the stamp together.
void stamp_over(RgbImage& page, const RgbImage& stamp) {
    for (std::size_t i = 0; i < page.bytes().size(); ++i)
        page.bytes()[i] = static_cast<std::uint8_t>(page.bytes()[i] * stamp.bytes()[i] / 255);
}

void lift_all(RgbImage& page) {
    const PageSketch sketch = sketch_page(page);
    for (const RedSeal& seal : find_red_seals(sketch)) lift_red_seal(page, seal, sketch.shrink);
}

TEST(RedSeal, TextUnderASealSurvives) {
    for (const Color ink : {0x202020, 0x7b2020}) {
        RgbImage page = white_page(2480, 3508), stamp = white_page(2480, 3508);
        write(page, "GIAM DOC", 1500, 2500, 40, 6, ink);
        const double text = darkness(page, 1450, 2300, 500, 400);
        draw_seal(stamp, 1650, 2480, 200);
        stamp_over(page, stamp);
        ASSERT_GT(darkness(page, 1450, 2300, 500, 400), text + 5);
        lift_all(page);
        EXPECT_NEAR(darkness(page, 1450, 2300, 500, 400), text, ink == 0x202020 ? 1 : 3);
    }
}

// "G" is as round as a stamp.
TEST(RedSeal, LettersOfARedTitleStay) {
    for (const int size : {100, 160, 260}) {
        RgbImage page = white_page(2480, 3508);
        write(page, "GOC", 200, 900, size, size / 6, 0xdc1e28);
        EXPECT_TRUE(find_red_seals(sketch_page(page)).empty()) << size;
    }
    RgbImage page = white_page(2480, 3508);
    draw_seal(page, 700, 2600, 200), draw_seal(page, 1150, 2600, 200);
    EXPECT_EQ(find_red_seals(sketch_page(page)).size(), 2u);
}

TEST(RedSeal, OtherRedStays) {
    RgbImage page = white_page();
    write(page, "KHAN", 200, 200, 30, 5, 0xdc1e28);
    fill(page, 700, 200, 300, 5, 0xdc1e28);  // a boxed stamp with a number to be read
    fill(page, 700, 350, 300, 5, 0xdc1e28);
    fill(page, 700, 200, 5, 150, 0xdc1e28);
    fill(page, 1000, 200, 5, 155, 0xdc1e28);
    write(page, "So den: 123", 730, 290, 20, 3, 0xdc1e28);
    fill(page, 300, 900, 120, 120, 0xdc1e28);
    for (const int y : {1200, 1230, 1260, 1290})
        write(page, y % 60 ? "Ha Noi" : "An", 300, y, 16, 2, 0x7b2020);
    EXPECT_TRUE(find_red_seals(sketch_page(page)).empty());
}

}  // namespace
}  // namespace lumora::preprocess
