#include <QAbstractButton>
#include <QMessageBox>
#include <QTest>

#include "gui/shell/editor_program.h"
#include "gui/state/editor_fixture.h"

namespace lumora::gui {
namespace {

using automation::FileAction;

class FileRequestTest : public EditorTest {
  protected:
    void open_with_change(const char* name) {
        program_.open_files({write_scan(name, {})});
        ASSERT_TRUE(QTest::qWaitFor([&] { return !program_.state().files.is_opening(); }));
        ASSERT_TRUE(program_.state().documents.rotate_selected_pages(true));
    }
    void answer(int button) {
        auto* question = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        ASSERT_TRUE(question);
        question->buttons()[button]->click();
        QTest::qWait(1);
    }

    EditorProgram program_{*context_};
};

TEST_F(FileRequestTest, MergesIntoTheOpenDocumentOnA4) {
    program_.start({write_scan("a.png", {})});
    ASSERT_TRUE(QTest::qWaitFor([&] { return program_.state().documents.page_count() == 1; }));
    program_.take_request({FileAction::MergeA4, {write_scan("c.png", {}), write_scan("b.png", {})}});
    ASSERT_TRUE(QTest::qWaitFor([&] { return program_.state().documents.page_count() == 3; }));
    for (const SlotPointer& page : program_.state().documents.tab()->pages())
        EXPECT_EQ(page->fit_mode, PageFitMode::FitA4Auto);
    EXPECT_EQ(program_.state().documents.tab()->pages()[1]->source.path.filename(), "b.png");
}

TEST_F(FileRequestTest, LeavesThePaperAsItIsWhenNothingCouldBeMerged) {
    program_.start({write_scan("a.png", {})});
    ASSERT_TRUE(QTest::qWaitFor([&] { return program_.state().documents.page_count() == 1; }));
    std::ofstream(folder_ / "damaged.pdf") << "%PDF-";
    program_.take_request({FileAction::MergeA4, {folder_ / "damaged.pdf"}});
    ASSERT_TRUE(QTest::qWaitFor([&] { return !program_.state().files.is_opening(); }));
    EXPECT_TRUE(program_.state().services.status().starts_with("Không thể chèn"))
        << program_.state().services.status();
    EXPECT_EQ(program_.state().documents.tab()->pages()[0]->fit_mode, PageFitMode::KeepOriginal);
    EXPECT_FALSE(program_.state().documents.tab()->has_unsaved_changes());
}

TEST_F(FileRequestTest, BringsTheStartWindowBack) {
    program_.start({});
    program_.start_window().showMinimized();
    program_.take_request({});
    EXPECT_FALSE(program_.start_window().isMinimized());
    program_.take_request({FileAction::Open, {write_scan("a.png", {})}});
    EXPECT_TRUE(QTest::qWaitFor([&] { return program_.main_window().isVisible(); }));
    EXPECT_TRUE(program_.start_window().isHidden());
}

TEST_F(FileRequestTest, TakesPicturesAsPagesAndPdfsAsDocuments) {
    const auto open = [&](std::vector<std::filesystem::path> files) {
        program_.take_request({FileAction::Open, std::move(files)});
        EXPECT_TRUE(QTest::qWaitFor([&] { return !program_.state().files.is_opening(); }));
    };
    std::filesystem::create_directory(folder_ / "scans");
    program_.start({write_scan("scans/a.png", {}), write_scan("scans/b.png", {})});
    ASSERT_TRUE(QTest::qWaitFor([&] { return program_.state().documents.tabs().size() == 2; }));
    open({folder_ / "scans"});
    EXPECT_EQ(program_.state().documents.tabs().size(), 2u);
    EXPECT_EQ(program_.state().documents.page_count(), 3u);
    open({write_scan("c.png", {}), folder_ / "none.pdf", folder_ / "scans"});
    EXPECT_EQ(program_.state().documents.page_count(), 6u);
}

TEST_F(FileRequestTest, AsksAboutWorkThatACrashLeftInOtherFiles) {
    open(write_scan("a.png", {}));
    editor_->documents.rotate_page(0, true);
    crash();
    program_.start({write_scan("b.png", {})});
    ASSERT_TRUE(QTest::qWaitFor([] { return QApplication::activeModalWidget() != nullptr; }));
    answer(0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return program_.state().documents.tabs().size() == 2; }));
    EXPECT_TRUE(QTest::qWaitFor([&] { return program_.state().documents.tab()->has_unsaved_changes(); }));
}

// Who gives one document up and then stays still has its changes, and must be asked for them again.
TEST_F(FileRequestTest, AsksAgainAfterTheClosingWasCancelled) {
    program_.start({});
    open_with_change("a.png");
    open_with_change("b.png");
    MainWindow& window = program_.main_window();
    for (int attempt = 0; attempt < 2; ++attempt) {
        EXPECT_FALSE(window.close());
        answer(1);  // not to be saved
        answer(2);  // stay
        EXPECT_TRUE(window.isVisible()) << attempt;
    }
    EXPECT_FALSE(window.close());
    answer(1);
    answer(1);
    EXPECT_FALSE(window.isVisible());
}

}  // namespace
}  // namespace lumora::gui
