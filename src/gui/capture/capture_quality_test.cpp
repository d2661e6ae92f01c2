#include "gui/capture/capture_quality.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>

#include "base/test_folder.h"
#include "store/image_file.h"

namespace lumora::gui {
namespace {

TEST(CaptureQuality, DoublesWhatFitsAndSharpensEdgesOnly) {
    EXPECT_TRUE(can_sharpen({0, 0, 4000, 2500}));
    EXPECT_FALSE(can_sharpen({0, 0, 4001, 2500}));
    EXPECT_FALSE(can_sharpen({0, 0, 8193, 10}));

    const auto flat = sharpen_twofold(*RgbImage::create(20, 10, 120));
    ASSERT_TRUE(flat);
    EXPECT_EQ(flat->width(), 40u);
    EXPECT_TRUE(std::ranges::all_of(flat->bytes(), [](int value) { return value == 120; }));

    RgbImage edge = *RgbImage::create(20, 10, 200);
    for (std::uint32_t y = 0; y < 10; ++y) std::fill_n(edge.row(y).data(), 30, 60);
    const auto sharp = sharpen_twofold(edge);
    ASSERT_TRUE(sharp);
    const auto [darkest, lightest] = std::ranges::minmax(sharp->row(10));
    EXPECT_LT(darkest, 60);
    EXPECT_GT(lightest, 200);
}

TEST(CaptureQuality, SavesByExtensionOrLeavesTheTargetAlone) {
    const TestFolder folder;
    const RgbImage picture = *RgbImage::create(20, 10, 90);
    for (const char* name : {"a.png", "a.JPG"}) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(save_capture(picture, folder / name));
        EXPECT_EQ(load_image_with_limits(folder / name)->width(), 20u);
    }
    EXPECT_EQ(picture_path("a.JPG", ".png"), "a.JPG");
    EXPECT_EQ(picture_path("Hóa đơn 12.2026", ".png"), "Hóa đơn 12.2026.png");
    std::ofstream(folder / "notes.txt") << "mine";
    EXPECT_FALSE(save_capture(picture, folder / "notes.txt"));
    EXPECT_EQ(std::filesystem::file_size(folder / "notes.txt"), 4u);
}

}  // namespace
}  // namespace lumora::gui
