#include "gui/state/editor_fixture.h"

namespace lumora::gui {
namespace {

TEST_F(EditorTest, GoesFromAScanToItsCorrectedText) {
    open(EXAMPLE_SCAN);
    EXPECT_EQ(editor_->record(), nullptr);
    editor_->start_ocr_for_selection(true);
    EXPECT_EQ(editor_->status(), "Đang nhận diện 0/1 trang…");
    finish_background();
    EXPECT_EQ(notices_, std::vector<std::string>{"Đã nhận diện 1 trang."});
    ASSERT_NE(editor_->record(), nullptr);
    ASSERT_GT(editor_->record()->lines.size(), 10u);

    editor_->begin_line_text_edit(editor_->record()->lines[3].id);
    type("Dòng đã sửa");
    editor_->export_document("docx", folder_ / "văn bản");
    finish_background();
    EXPECT_TRUE(std::filesystem::exists(folder_ / "văn bản.docx"));
    EXPECT_TRUE(editor_->page_summary(0).has_corrections);
}

}  // namespace
}  // namespace lumora::gui
