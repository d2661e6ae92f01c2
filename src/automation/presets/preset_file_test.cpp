#include "automation/presets/preset_file.h"

#include <gtest/gtest.h>

#include <fstream>

#include "base/test_folder.h"

namespace lumora::automation {
namespace {

std::vector<AutomationPreset> load_text(const TestFolder& folder, std::string_view text) {
    std::ofstream(folder / "presets.json") << text;
    return load_preset_store(folder / "presets.json");
}

std::string with_step(std::string_view step) {
    return R"({"id":"custom_a","name":"A","description":"","output_suffix":"","steps":[)" +
           std::string(step) + R"(],"is_custom":true})";
}

TEST(PresetFile, KeepsWhatTheUserMade) {
    const TestFolder folder;
    const std::filesystem::path path = folder / "new/presets.json";
    std::vector<AutomationPreset> presets = load_preset_store(path);
    ASSERT_EQ(presets.size(), 5u);
    const std::vector<AutomationStep> steps{RemoveBlankPages{0.75f},
                                            NormalizePaperA4{PageFitMode::FitA4Auto},
                                            ApplyWatermark{{.text = "Mật", .logo_path = "/a/b.png"}},
                                            ApplyPageNumbers{{.position = PageNumberPosition::TopCenter}},
                                            SplitByBlankSeparator{false},
                                            CompressPdf{200, 70},
                                            LegacySizeSplit{},
                                            ExportDocx{}};
    ASSERT_EQ(create_custom_preset(presets, "  Hồ sơ 2024 ", steps, " ").value(), 5u);
    EXPECT_TRUE(presets[5].id.starts_with("custom_h__s__2024_")) << presets[5].id;
    EXPECT_EQ(presets[5].output_suffix, "{name}_tu_dong.pdf");
    EXPECT_EQ(create_custom_preset(presets, "hồ sơ 2024", steps, "").value(), 5u);
    ASSERT_TRUE(save_preset_store(presets, path));
    EXPECT_EQ(load_preset_store(path), presets);
    EXPECT_FALSE(remove_custom_preset(presets, 0));
    EXPECT_TRUE(remove_custom_preset(presets, 5));
    EXPECT_EQ(find_preset(presets, " CLEAN_PDF_A4 "), &presets[0]);
    EXPECT_EQ(create_custom_preset(presets, " ", {}, "").error().message, "Vui lòng nhập tên Preset.");
}

TEST(PresetFile, RefusesSlips) {
    const struct {
        std::string_view step;
        std::optional<AutomationStep> expected;
    } cases[] = {
        {R"("BeautifyScan")", BeautifyScan{}},
        {R"({"BeautifyScan": null})", BeautifyScan{}},
        {R"({"BeautifyScan": {}})", {}},
        {R"({"RemoveBlankPages": {}})", RemoveBlankPages{}},
        {R"({"RemoveBlankPages": []})", RemoveBlankPages{}},
        {R"("RemoveBlankPages")", {}},
        {R"({"NormalizePaperA4": {"policy": {"FitA4Auto": null}}})",
         NormalizePaperA4{PageFitMode::FitA4Auto}},
        {R"({"CompressPdf": [200, 70]})", CompressPdf{200, 70}},
        {R"({"CompressPdf": [200, 70, 0, 1]})", {}},
        {R"({"CompressPdf": {"target_dpi": 200}})", {}},
        {R"({"CompressPdf": {"target_dpi": 200, "jpeg_quality": 300}})", {}},
        {R"({"CompressPdf": {"target_dpi": 200.5, "jpeg_quality": 30}})", {}},
        {R"({"CompressPdf": {"target_dpi": true, "jpeg_quality": 30}})", {}},
        {R"({"CompressPdf": {"target_dpi": 200, "target_dpi": 200, "jpeg_quality": 30}})", {}},
        {R"({"SplitToMaxSizeMb": {"mb": {"x": 5}}})", LegacySizeSplit{}},
        {R"("SplitToMaxSizeMb")", {}},
        {R"("beautifyscan")", {}},
    };
    for (const auto& c : cases) {
        const auto preset = preset_from_json(with_step(c.step));
        ASSERT_EQ(preset.has_value(), c.expected.has_value()) << c.step;
        if (preset) {
            EXPECT_EQ(preset->steps.at(0), *c.expected) << c.step;
        }
    }
}

// Whoever wrote the file must find the place.
TEST(PresetFile, TellsWhereTheSlipIs) {
    const struct {
        std::string text, told;
    } cases[] = {
        {"{\n  \"name\": \"Hồ sơ\",,", "sai cú pháp JSON (dấu phẩy, ngoặc hoặc nháy kép) gần dòng 2, cột 19"},
        {"{\"name\": \"H\xf4 s\"}", "chữ không phải UTF-8 gần dòng 1, cột 1"},
        {"{}", "thiếu `id`"},
        {with_step(R"("RunOrc")"), "không có `RunOrc`, chỉ có RemoveBlankPages, "},
        {with_step(R"({"CompressPdf": {"target_dpi": 200, "jpeg_quality": 300}})"),
         "`jpeg_quality` phải là số nguyên từ 0 đến 255"},
    };
    for (const auto& c : cases) {
        const auto preset = preset_from_json(c.text);
        ASSERT_FALSE(preset) << c.text;
        EXPECT_TRUE(preset.error().message.starts_with(c.told)) << preset.error().message;
    }
}

TEST(PresetFile, PutsAFileAsideThatItCannotRead) {
    const TestFolder folder;
    const std::string good = R"({"presets": [)" + with_step("\"RunOcr\"") + "]}";
    EXPECT_EQ(load_text(folder, good + " \n").size(), 6u);
    for (const std::string& text : {good + "x", "\xEF\xBB\xBF" + good, good.substr(1)}) {
        const auto presets = load_text(folder, text);
        EXPECT_EQ(presets.size(), 5u) << text;
    }
    ASSERT_TRUE(save_preset_store({}, folder / "presets.json"));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 2);
}

}  // namespace
}  // namespace lumora::automation
