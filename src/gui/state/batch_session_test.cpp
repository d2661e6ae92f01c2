#include "gui/state/batch_session.h"

#include "gui/state/editor_fixture.h"

namespace lumora::gui {
namespace {

using namespace automation;

class Batches : public EditorTest {
  protected:
    void finish(BatchSession& batch) {
        while (batch.running()) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        finish_background();
    }

    std::filesystem::path presets_ = folder_ / "presets.json";
};

TEST_F(Batches, QueueHoldsEachFileOnceInNaturalOrder) {
    BatchSession batch(editor_->services, folder_ / "out", presets_);
    const auto scans = folder_ / "scans";
    std::filesystem::create_directories(scans / "sub");
    for (const char* name : {"B10.png", "b2.png", "a.pdf", "n.txt", "sub/c.pdf"})
        std::ofstream(scans / name) << "x";
    EXPECT_EQ(batch.add_batch_inputs({scans}), 3u);
    EXPECT_EQ(batch.settings.inputs,
              (std::vector<std::filesystem::path>{scans / "a.pdf", scans / "b2.png", scans / "B10.png"}));
    EXPECT_EQ(batch.add_batch_inputs({scans / "b2.png"}), 0u);
    batch.settings.filter = "b*";
    EXPECT_EQ(batch.batch_input_files().size(), 2u);
}

TEST_F(Batches, PresetsKeepWhatHasNoSwitch) {
    const std::vector<AutomationPreset> stored = {
        {"mine",
         "Của tôi",
         "",
         "{name}_x.pdf",
         {CompressPdf{200, 80, 5'000'000}, RunOcr{}, ExportDocx{}},
         true},
        {"old", "Cũ", "", "{name}_y.pdf", {LegacySizeSplit{}, BeautifyScan{}}, true}};
    ASSERT_TRUE(save_preset_store(stored, presets_));
    BatchSession batch(editor_->services, folder_ / "out", presets_);
    const std::size_t builtin = builtin_presets().size();
    ASSERT_EQ(batch.presets().size(), builtin + 2);
    batch.select_preset(builtin);
    EXPECT_EQ(batch.steps(), stored[0].steps);
    EXPECT_FALSE(batch.is_preset_changed());
    batch.settings.beautify = true;
    EXPECT_TRUE(batch.is_preset_changed());
    ASSERT_TRUE(batch.save_batch_preset());
    EXPECT_FALSE(batch.is_preset_changed());
    EXPECT_EQ(batch.presets().size(), builtin + 2) << "the same name is the same preset";
    EXPECT_EQ(BatchSession(editor_->services, {}, presets_).presets()[builtin].steps,
              (std::vector<AutomationStep>{BeautifyScan{}, CompressPdf{200, 80, 5'000'000}, RunOcr{},
                                           ExportDocx{}}));

    std::vector<AutomationPreset> by_hand = batch.presets();
    by_hand.push_back(by_hand.back());
    by_hand.back().id = by_hand.back().name = "hand";
    ASSERT_TRUE(save_preset_store(by_hand, presets_));
    batch.select_preset(builtin + 1);
    batch.add_batch_inputs({write_scan("a.png", {})});
    EXPECT_EQ(batch.start_batch_run(), "Preset cũ có bước chia theo MB. Hãy chỉnh và lưu lại Preset.");
    ASSERT_TRUE(batch.save_batch_preset());
    EXPECT_FALSE(batch.has_outdated_step());
    EXPECT_TRUE(batch.delete_custom_preset());
    EXPECT_EQ(batch.presets().back().id, "hand") << "written into the file meanwhile";
    batch.select_preset(0);
    EXPECT_FALSE(batch.delete_custom_preset()) << "everybody has it";
    batch.begin_new_preset();
    EXPECT_FALSE(batch.save_batch_preset()) << "no name";
}

TEST_F(Batches, RunsGoOnWithGoodFilesAndTellOfBadOnes) {
    BatchSession batch(editor_->services, folder_ / "out", presets_);
    EXPECT_EQ(batch.start_batch_run(), "Không có tệp nào khớp bộ lọc tên trong hàng đợi.");
    std::ofstream(folder_ / "bad.pdf") << "no pdf";
    batch.add_batch_inputs({write_scan("a.png", {}), folder_ / "bad.pdf"});
    batch.begin_new_preset();
    EXPECT_EQ(batch.start_batch_run(), "Vui lòng chọn ít nhất 1 tính năng tự động trước khi chạy hàng loạt.");
    batch.settings.balance_a4 = true;
    ASSERT_EQ(batch.start_batch_run(), "");
    finish(batch);
    EXPECT_EQ(batch.status().results.size(), 2u);
    EXPECT_TRUE(std::filesystem::exists(folder_ / "out" / "a_sua.pdf"));
    EXPECT_EQ(notices_.back(), "Đã xử lý 1 tệp, 1 tệp bị lỗi.");
}

TEST_F(Batches, AStoppedRunLeavesNothing) {
    BatchSession batch(editor_->services, folder_ / "out", presets_);
    for (const char* name : {"a.png", "b.png"}) {  // grey paper, so that there is something to clean
        std::ofstream(folder_ / name, std::ios::binary)
            << encode_png(*RgbImage::create(400, 300, 200)).value();
        batch.add_batch_inputs({folder_ / name});
    }
    batch.begin_new_preset();
    batch.settings.beautify = batch.settings.balance_a4 = true;
    ASSERT_EQ(batch.start_batch_run(), "");
    while (batch.running() && batch.status().pages_done == 0) std::this_thread::yield();
    batch.stop_batch_run();
    finish(batch);
    EXPECT_TRUE(std::filesystem::is_empty(folder_ / "out"));
    for (const auto& left : std::filesystem::directory_iterator(folder_ / "projects"))
        EXPECT_FALSE(left.path().filename().string().starts_with('.')) << left.path();
    EXPECT_TRUE(batch.status().cancelled);
    EXPECT_TRUE(batch.status().results.back().cancelled);
}

}  // namespace
}  // namespace lumora::gui
