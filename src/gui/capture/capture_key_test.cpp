#include "gui/capture/capture_key.h"

#include <gtest/gtest.h>

#include <fstream>

#include "base/test_folder.h"

namespace lumora::gui {
namespace {

TEST(CaptureKey, IsNamedAndReadBack) {
    const TestFolder folder;
    const auto path = folder / "new" / "capture_hotkey.json";
    EXPECT_EQ(load_capture_key(path), CaptureKey{});
    const CaptureKey key = make_capture_key(KeyAlt | KeyCtrl | KeyShift, 0x70);
    EXPECT_EQ(key.label, "Ctrl+Alt+Shift+F1");
    ASSERT_TRUE(save_capture_key(path, key));
    EXPECT_EQ(load_capture_key(path), key);

    ASSERT_TRUE(save_capture_key(path, CaptureKey{}));
    EXPECT_EQ(content_of(path), "{\n  \"modifiers\": 6,\n  \"vk\": 65,\n  \"label\": \"Ctrl+Shift+A\"\n}");
}

TEST(CaptureKey, DamagedOrHarmfulSettingsGiveTheUsualKey) {
    const TestFolder folder;
    const char* files[] = {"", R"({"modifiers": 6, "vk": 0, "label": "x"})",
                           R"({"modifiers": 6, "vk": 65, "label": "  "})",
                           R"({"modifiers": 0, "vk": 65, "label": "A"})"};  // nobody could write an A
    for (const char* file : files) {
        SCOPED_TRACE(file);
        std::ofstream(folder / "key.json") << file;
        EXPECT_EQ(load_capture_key(folder / "key.json"), CaptureKey{});
    }
}

}  // namespace
}  // namespace lumora::gui
