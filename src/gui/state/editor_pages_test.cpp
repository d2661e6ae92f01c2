#include "gui/state/editor_fixture.h"

namespace lumora::gui {
namespace {

class EditorPagesTest : public EditorTest {
  protected:
    // Three pages with one line each, "a", "b" and "c".
    void open_three_pages() {
        open(write_scan("a.png", {{"a", 0.5f}}));
        editor_->insert_pages_from_files(
            {write_scan("c10.png", {{"c", 0.5f}}), write_scan("b2.png", {{"b", 0.5f}})});
        finish_background();
        editor_->move_pages_to_edge(1, true);  // names in natural order gave a, b, c: now a, c, b
        editor_->move_pages_to_edge(1, true);
    }

    [[nodiscard]] std::string texts() const {
        std::string all;
        for (std::size_t page = 0; page < editor_->page_count(); ++page)
            all += stored_page(page).lines.at(0).text;
        return all;
    }
};

TEST_F(EditorPagesTest, ChangesOfPagesNeverMoveAnOpenTextToAnotherPage) {
    struct Case {
        const char* name;
        std::function<void(EditorState&)> change;
        const char* after;
    };
    const Case cases[] = {
        {"delete", [](EditorState& e) { e.delete_pages(); }, "ac"},
        {"reverse", [](EditorState& e) { e.reverse_page_order(); }, "cBa"},
        {"move", [](EditorState& e) { e.reorder_pages(3); }, "acB"},
        {"duplicate", [](EditorState& e) { e.duplicate_pages(); }, "aBBc"},
        {"turn", [](EditorState& e) { e.rotate_selected_pages(true); }, "aBc"},
    };
    open_three_pages();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        ASSERT_EQ(texts(), "abc");
        editor_->select_single_page(1);
        editor_->begin_line_text_edit("p0-l0");
        type("B");
        c.change(*editor_);
        EXPECT_TRUE(editor_->commit_pending_text_edit());
        EXPECT_EQ(texts(), c.after);
        EXPECT_TRUE(editor_->undo_last_action());
        EXPECT_TRUE(editor_->undo_last_action());
    }
}

TEST_F(EditorPagesTest, KnowsWhetherFileAndDocumentDiffer) {
    open_three_pages();
    EXPECT_TRUE(editor_->tab()->has_unsaved_changes());
    for (int step = 0; step < 3; ++step) editor_->undo_last_action();
    EXPECT_FALSE(editor_->tab()->has_unsaved_changes());
    editor_->redo_last_undone();
    EXPECT_TRUE(editor_->tab()->has_unsaved_changes());
    EXPECT_EQ(editor_->tab()->selected_pages, (PagePositions{1, 2}));
}

TEST_F(EditorPagesTest, UndoOfAnotherDocumentsTextLeavesThisOneAlone) {
    const auto a = write_scan("a.png", {{"one", 0.5f}, {"two", 0.5f}});
    open(a);
    open(write_scan("b.png", {{"b", 0.5f}}));
    editor_->insert_pages_from_files({a});
    finish_background();
    editor_->switch_to_tab(0);
    editor_->begin_line_text_edit("p0-l0");
    type("ONE");
    editor_->switch_to_tab(1);
    editor_->go_to_page(1);
    editor_->begin_line_text_edit("p0-l1");
    type("TWO");
    editor_->switch_to_tab(0);
    editor_->undo_last_action();
    EXPECT_EQ(stored_text(1), "TWO");
}

TEST_F(EditorPagesTest, NeverSavesOverAFileThatPagesComeFrom) {
    open_three_pages();
    editor_->select_single_page(1);
    editor_->delete_pages();
    // Undoing still needs b2.png.
    for (const char* source : {"a.png", "b2.png", "c10.png"})
        EXPECT_EQ(editor_->refuse_save_path(folder_ / source), "Chọn tên khác để giữ tệp gốc.");
    std::filesystem::create_symlink(folder_ / "a.png", folder_ / "link.pdf");
    EXPECT_FALSE(editor_->refuse_save_path(folder_ / "link.pdf").empty());
    EXPECT_TRUE(editor_->refuse_save_path(folder_ / "new.pdf").empty());
}

TEST_F(EditorPagesTest, ExportsPagesInTheOrderOfTheUser) {
    open_three_pages();
    editor_->reverse_page_order();
    editor_->export_document("txt", folder_ / "all");
    finish_background();
    const std::string text = content_of(folder_ / "all.txt");
    EXPECT_LT(text.find('c'), text.find('b'));
    EXPECT_LT(text.find('b'), text.find('a'));
}

}  // namespace
}  // namespace lumora::gui
