#include "gui/canvas/overlay_layer.h"

#include <QAccessible>
#include <QToolButton>
#include <algorithm>

#include "gui/panes/overlay_list.h"
#include "gui/shell/window_fixture.h"
#include "gui/state/document_settings.h"
#include "pdf_ops/output/output_pdf.h"
#include "render/test_pdf.h"

namespace lumora::gui {
namespace {

class OverlayLayerTest : public WindowTest {
  protected:
    void choose(CanvasTool tool) { state().display.set({.tool = tool}); }
    void drag(Point from, Point to) {
        QTest::mousePress(&canvas(), Qt::LeftButton, {}, on_canvas(from));
        QTest::mouseMove(&canvas(), on_canvas({(from.x + to.x) / 2, (from.y + to.y) / 2}));
        QTest::mouseRelease(&canvas(), Qt::LeftButton, {}, on_canvas(to));
    }
    [[nodiscard]] const PageSlot& slot() { return *state().documents.tab()->pages()[0]; }
    [[nodiscard]] int darkness(Point place) {
        return 255 -
               qGray(canvas().page_picture().pixel(static_cast<int>(place.x), static_cast<int>(place.y)));
    }
};

// The page measures 400 by 301 pixels.
TEST_F(OverlayLayerTest, CoversAreDrawnMovedAndDeletedWithThePointer) {
    show(write_scan("a.png", {{"một dòng", 0.5f}}));
    choose(CanvasTool::RedactionBox);
    drag({100, 60}, {200, 120});
    ASSERT_EQ(slot().redactions.size(), 1u);
    const NormRect drawn = slot().redactions[0].rect;
    EXPECT_NEAR(drawn.x0, 0.25f, 0.01f);
    EXPECT_NEAR(drawn.y1, 0.4f, 0.01f);
    EXPECT_GT(darkness({150, 90}), 200);  // also in what is copied

    drag({150, 90}, {250, 90});
    ASSERT_EQ(slot().redactions.size(), 1u);
    EXPECT_NEAR(slot().redactions[0].rect.x0, 0.5f, 0.01f);
    EXPECT_LT(darkness({150, 90}), 20);

    choose(CanvasTool::Select);
    const auto has_card = [this] {
        return std::ranges::any_of(window().findChildren<QToolButton*>(), [](const QToolButton* button) {
            return button->isVisible() && button->text() == "Màu nền giấy";
        });
    };
    QTest::mouseClick(&canvas(), Qt::LeftButton, {}, on_canvas({20, 20}));
    EXPECT_FALSE(has_card());
    QTest::mouseClick(&canvas(), Qt::LeftButton, {}, on_canvas({250, 90}));
    EXPECT_TRUE(QTest::qWaitFor(has_card, 1000));
    EXPECT_NEAR(slot().redactions[0].rect.x0, 0.5f, 0.01f);
    QTest::keyClick(&canvas(), Qt::Key_Delete);
    EXPECT_TRUE(slot().redactions.empty());
    state().documents.undo_last_action();
    state().documents.undo_last_action();
    EXPECT_EQ(slot().redactions[0].rect, drawn);
}

TEST_F(OverlayLayerTest, TheCompletePictureShowsAllThatTheOtherIsReadWithout) {
    show(write_scan("a.png", {{"một dòng", 0.5f}}));
    PageOverlays overlays(state().documents, state().display);
    overlays.add_text_mark(
        0, {.kind = TextMarkKind::Highlight, .color = {255, 0, 0}, .rects = {{0.5f, 0.5f, 0.8f, 0.7f}}});
    overlays.add_redaction_area(0, {0.1f, 0.7f, 0.3f, 0.9f});
    const QPoint marked(260, 180), covered(80, 240);
    const QImage complete = canvas().complete_page_picture(), legible = canvas().page_picture();
    EXPECT_LT(complete.pixelColor(marked).green(), 200);
    EXPECT_GT(legible.pixelColor(marked).green(), 240);
    EXPECT_LT(qGray(complete.pixel(covered)), 30);
    EXPECT_LT(qGray(legible.pixel(covered)), 30);
}

// How much the canvas differs from the written page, in grey levels of 255.
double difference(const QImage& shown, const RgbImage& written) {
    const QSize size = shown.size() / 4;
    const auto small = [&](const QImage& image) {
        return image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    };
    const QImage a = small(shown), b = small(to_qimage(written));
    double sum = 0;
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x) sum += std::abs(qGray(a.pixel(x, y)) - qGray(b.pixel(x, y)));
    return sum / (size.width() * size.height());
}

TEST_F(OverlayLayerTest, APageOnA4LooksAsItWillBeWritten) {
    show(write_scan("a.png", {{"một dòng", 0.5f}}));
    PageOverlays overlays(state().documents, state().display);
    overlays.add_text_mark(
        0, {.kind = TextMarkKind::Highlight, .color = {255, 0, 0}, .rects = {{0, 0, 0.4f, 0.2f}}});
    PageDecorationSettings settings = watermark_settings(state().documents);
    settings.watermark = {.enabled = true, .angle_deg = 0, .opacity = 1};
    apply_watermark_page_numbers(state().services, state().documents, settings);
    const auto compare = [&](PageFitMode mode, QSize sheet) {
        set_page_fit_mode(state().services, state().documents, pdf_ops::PageScope::AllPages, mode);
        ASSERT_TRUE(QTest::qWaitFor([&] { return canvas().page_picture().size() == sheet; }))
            << canvas().page_picture().width() << " x " << canvas().page_picture().height();
        const std::filesystem::path file = folder_ / "written.pdf";
        ASSERT_TRUE(pdf_ops::export_pdf_to_file({slot()}, {.watermark = settings.watermark}, file));
        const RgbImage written = isolated_pdf_reader().render_pdf_page(file, 0, 100).value();
        EXPECT_LT(difference(canvas().complete_page_picture(), written), 1.5) << static_cast<int>(mode);
    };
    compare(PageFitMode::FitA4Auto, {426, 301});
    compare(PageFitMode::FitA4Portrait, {400, 566});
    overlays.add_redaction_area(0, {0.6f, 0.7f, 1, 1});
    state().documents.rotate_page(0, true);
    compare(PageFitMode::FitA4Landscape, {566, 400});

    for (int i = 0; i < 4; ++i)
        state().documents.undo_last_action();  // the turn, the cover, both papers but one
    ASSERT_TRUE(QTest::qWaitFor([&] { return canvas().page_picture().size() == QSize(426, 301); }));
    click_line(0);
    EXPECT_TRUE(state().page.edited_line());
}

TEST_F(OverlayLayerTest, WordsAreStruckOutAlongTheirLineHoweverThePageIsTurned) {
    const TestPdfFile file(
        make_test_pdf({{test_pdf_text("mot hai ba bon", 100, 500, 30), "/MediaBox [0 0 600 600]"}}));
    show(file.path);
    for (int turn = 0; turn < 4; ++turn) {
        SCOPED_TRACE(turn);
        window().actions()[Command::StrikethroughMarkup]->trigger();
        const Extent page = canvas().sight().placement().page();
        drag({0.2f * page.width, 0.15f * page.height}, {0.35f * page.width, 0.15f * page.height});
        ASSERT_TRUE(QTest::qWaitFor([&] { return slot().text_marks.size() == 1; }));
        const TextMark mark = slot().text_marks[0];
        EXPECT_EQ(mark.rotation, turn);
        ASSERT_EQ(mark.rects.size(), 1u);
        const NormRect words = turned_clockwise(mark.rects[0], -turn);
        EXPECT_GT(words.x1 - words.x0, 3 * (words.y1 - words.y0));

        const QImage picture = canvas().complete_page_picture();
        QRect red;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                if (const QColor color = picture.pixelColor(x, y); color.red() > color.green() + 100)
                    red |= QRect(x, y, 1, 1);
        const int length = std::max(red.width(), red.height()), width = std::min(red.width(), red.height());
        EXPECT_NEAR(length, (words.x1 - words.x0) * static_cast<float>(picture.width()), 3);
        EXPECT_LT(width, length / 10);

        state().documents.undo_last_action();
        state().documents.rotate_page(0, true);
        const bool on_side = turn % 2 == 0;
        ASSERT_TRUE(QTest::qWaitFor([&] { return canvas().sight().placement().lies_on_side() == on_side; }));
    }
}

TEST_F(OverlayLayerTest, TheChosenPenIsTheOneShown) {
    show(write_scan("a.png", {{"một dòng", 0.5f}}));
    using enum Command;
    for (const Command pen : {HighlightMarkup, UnderlineMarkup, StrikethroughMarkup, HighlightMarkup}) {
        window().actions()[pen]->trigger();
        for (const Command other : {HighlightMarkup, UnderlineMarkup, StrikethroughMarkup})
            EXPECT_EQ(window().actions()[other]->isChecked(), other == pen);
    }
}

TEST_F(OverlayLayerTest, IsPickedMovedAndDeletedWithTheKeysAlone) {
    show(write_scan("a.png", {{"một dòng", 0.5f}}));
    PageOverlays overlays(state().documents, state().display);
    overlays.add_redaction_area(0, {0.1f, 0.7f, 0.3f, 0.9f});
    overlays.add_text_mark(
        0, {.kind = TextMarkKind::Underline, .color = {255, 0, 0}, .rects = {{0.5f, 0.5f, 0.8f, 0.6f}}});
    auto* list = window().findChild<OverlayList*>();
    ASSERT_TRUE(list->isVisible());
    list->setFocus();
    EXPECT_EQ(QAccessible::queryAccessibleInterface(list)->child(1)->text(QAccessible::Name),
              "Vùng che: Che thủ công");

    QTest::keyClick(list, Qt::Key_Home);  // the mark stands higher on the page
    QTest::keyClick(list, Qt::Key_Down);
    QTest::keyClick(list, Qt::Key_Return);
    ASSERT_TRUE(canvas().hasFocus());
    for (int i = 0; i < 3; ++i) QTest::keyPress(&canvas(), Qt::Key_Right);  // held down: one step to undo
    QTest::keyRelease(&canvas(), Qt::Key_Right);
    QTest::keyClick(&canvas(), Qt::Key_Up, Qt::ShiftModifier);
    const NormRect moved = slot().redactions[0].rect;
    EXPECT_GT(moved.x0, 0.105f);
    EXPECT_FLOAT_EQ(moved.y0, 0.7f);
    EXPECT_LT(moved.y1, 0.9f);
    state().documents.undo_last_action();
    state().documents.undo_last_action();
    EXPECT_EQ(slot().redactions[0].rect, (NormRect{0.1f, 0.7f, 0.3f, 0.9f}));

    choose(CanvasTool::RedactionBox);
    QTest::keyClick(&canvas(), Qt::Key_Return);
    EXPECT_EQ(slot().redactions.size(), 2u);
    state().documents.undo_last_action();
    choose(CanvasTool::Select);

    list->setFocus();
    QTest::keyClick(list, Qt::Key_Home);
    QTest::keyClick(list, Qt::Key_Delete);
    EXPECT_TRUE(slot().text_marks.empty());
    EXPECT_EQ(slot().redactions.size(), 1u);
}

// Delete is also the key that removes the open line.
TEST_F(OverlayLayerTest, DeleteBelongsToWhatWasClickedLast) {
    show(write_scan("a.png", {{"một dòng", 0.5f}}));
    PageOverlays(state().documents, state().display)
        .add_signature(0, {0.5f, 0.5f, 0.8f, 0.8f}, "Dấu", VectorStampKind(Checkmark{}));
    click_line(0);
    QTest::mouseClick(&canvas(), Qt::LeftButton, {}, on_canvas({260, 200}));
    QTest::keyClick(&canvas(), Qt::Key_Delete);
    EXPECT_TRUE(slot().signatures.empty());
    EXPECT_EQ(state().page.record()->lines.size(), 1u);
}

}  // namespace
}  // namespace lumora::gui
