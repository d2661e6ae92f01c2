#include "gui/state/page_overlays.h"

#include <zip.h>

#include "gui/state/document_settings.h"
#include "gui/state/editor_fixture.h"
#include "gui/state/redaction_review.h"
#include "pdf_ops/pages/slot_image.h"
#include "render/test_pdf.h"

namespace lumora::gui {
namespace {

class Overlays : public EditorTest {
  protected:
    void save(const std::filesystem::path& path) {
        editor_->writing.save_document_to_path(path);
        finish_background();
    }

    // All that can be read in an exported file, unpacked by the usual tools.
    std::string exported(const std::string& format) {
        const auto path = folder_ / ("out." + format);
        editor_->writing.export_document(format, path);
        finish_background();
        if (format == "txt" || format == "json") {
            std::ifstream in(path);
            return {std::istreambuf_iterator<char>(in), {}};
        }
        zip_t* package = zip_open(path.c_str(), ZIP_RDONLY, nullptr);
        std::string text;
        for (zip_int64_t i = 0; package && i < zip_get_num_entries(package, 0); ++i) {
            zip_file_t* part = zip_fopen_index(package, static_cast<zip_uint64_t>(i), 0);
            char piece[4096];
            for (zip_int64_t count; part && (count = zip_fread(part, piece, sizeof piece)) > 0;)
                text.append(piece, static_cast<std::size_t>(count));
            zip_fclose(part);
        }
        zip_discard(package);
        return text;
    }

    PageOverlays overlays_{editor_->documents, editor_->display};
};

// The scan has two lines, "secret" at a tenth of its height and "public" below.
TEST_F(Overlays, WhatIsCoveredStaysCovered) {
    struct Case {
        const char* name;
        void (*then)(EditorState&, PageOverlays&);
        bool covered = true;
    };
    const Case cases[] = {
        {"nothing", [](EditorState&, PageOverlays&) {}},
        {"turned", [](EditorState& e, PageOverlays&) { e.documents.rotate_selected_pages(true); }},
        {"turned twice",
         [](EditorState& e, PageOverlays&) {
             e.documents.rotate_selected_pages(false);
             e.documents.rotate_selected_pages(false);
         }},
        {"moved", [](EditorState& e, PageOverlays&) { e.documents.reverse_page_order(); }},
        {"another page deleted",
         [](EditorState& e, PageOverlays&) {
             e.documents.select_single_page(1);
             e.documents.delete_pages();
         }},
        {"copied, and the first one deleted",
         [](EditorState& e, PageOverlays&) {
             e.documents.duplicate_pages();
             e.documents.select_single_page(0);
             e.documents.delete_pages();
         }},
        {"turned and undone",
         [](EditorState& e, PageOverlays&) {
             e.documents.rotate_selected_pages(true);
             e.documents.undo_last_action();
         }},
        {"covering undone and done again",
         [](EditorState& e, PageOverlays&) {
             e.documents.undo_last_action();
             e.documents.redo_last_undone();
         }},
        {"a click on the area",
         [](EditorState&, PageOverlays& o) {
             ASSERT_TRUE(o.begin_overlay_drag(*o.selected(), false, {0.5f, 0.1f}));
             o.drag_overlay({0.5f, 0.1f});
             EXPECT_FALSE(o.commit_overlay_move());
         }},
        {"uncovered by the user", [](EditorState&, PageOverlays& o) { o.delete_selected_overlay(); }, false},
    };
    const auto scan = write_scan("a.png", {{"secret", 0.9f}, {"public", 0.9f}});
    const auto other = write_scan("b.png", {{"other", 0.9f}});
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        restart();
        PageOverlays overlays(editor_->documents, editor_->display);
        editor_->files.open_files({scan, other});
        finish_background();
        editor_->documents.select_single_page(0);
        ASSERT_TRUE(overlays.add_redaction_area(0, {0, 0.05f, 1, 0.14f}));
        c.then(*editor_, overlays);
        for (const std::string format : {"txt", "json", "xlsx", "docx"}) {
            SCOPED_TRACE(format);
            const std::string text = exported(format);
            EXPECT_EQ(text.find("secret") == text.npos, c.covered);
            EXPECT_TRUE(format == "docx" || text.find("public") != text.npos);
        }
        save(folder_ / "saved.pdf");
        std::size_t dark_pages = 0;
        for (std::uint64_t page = 0; page < editor_->documents.page_count(); ++page) {
            const auto picture =
                pdf_ops::load_source_image(context_->pdf, {folder_ / "saved.pdf", page, true}, 72).value();
            std::size_t dark = 0;
            for (std::uint32_t y = 0; y < picture.height(); ++y)
                for (std::uint32_t x = 0; x < picture.width(); ++x) dark += picture.row(y)[3 * x] < 60;
            const double share = static_cast<double>(dark) / picture.width() / picture.height();
            dark_pages += share > 0.08 && share < 0.1;
        }
        EXPECT_EQ(dark_pages, c.covered ? 1u : 0u);
    }
}

TEST_F(Overlays, BelongToTheirPageAndAreOneStepEach) {
    open(write_scan("a.png", {{"a", 0.9f}}));
    editor_->documents.set_show_processed_image(true);
    EXPECT_FALSE(overlays_.add_text_mark(0, {.kind = TextMarkKind::Underline}));
    EXPECT_EQ(overlays_.add_text_mark(0, {.kind = TextMarkKind::Underline, .rects = {{0, 0, 1, 1}}}), 1u);
    EXPECT_FALSE(editor_->documents.tab()->show_processed_image) << "fractions of the page as shown";
    EXPECT_EQ(overlays_.add_redaction_area(0, {0.1f, 0.1f, 0.4f, 0.2f}), 2u);
    EXPECT_FALSE(overlays_.add_redaction_area(1, {0, 0, 1, 1}));
    editor_->documents.undo_last_action();
    EXPECT_FALSE(overlays_.selected()) << "it is gone";
    EXPECT_EQ(overlays_.add_redaction_area(0, {0.1f, 0.1f, 0.4f, 0.2f}), 3u) << "ids are never used again";

    const OverlayRef area{OverlayKind::Redaction, 3};
    ASSERT_TRUE(overlays_.begin_overlay_drag(area, false, {0.2f, 0.15f}));
    overlays_.drag_overlay({0.9f, 0.05f});
    EXPECT_NEAR(overlays_.page(0)->redactions[0].rect.x1, 1, 1e-5) << "keeps its size at the edge";
    EXPECT_EQ(editor_->documents.tab()->pages()[0]->redactions[0].rect.x0, 0.1f) << "until it is let go";
    EXPECT_TRUE(overlays_.commit_overlay_move());
    EXPECT_EQ(editor_->documents.undo_label(), "Di chuyển/co giãn vùng che thông tin");
    const NormRect placed = editor_->documents.tab()->pages()[0]->redactions[0].rect;
    EXPECT_NEAR(placed.x0, 0.7f, 1e-5);
    EXPECT_NEAR(placed.y0, 0, 1e-5);

    ASSERT_TRUE(overlays_.begin_overlay_drag(area, true, {1, 0.1f}));
    editor_->documents.rotate_selected_pages(true);
    overlays_.drag_overlay({0.8f, 0.3f});
    EXPECT_FALSE(overlays_.commit_overlay_move()) << "the page was turned under the pointer";
    EXPECT_TRUE(overlays_.delete_selected_overlay());
    EXPECT_FALSE(overlays_.delete_selected_overlay());
}

TEST_F(Overlays, DocumentSettingsAreStepsToo) {
    open(write_scan("a.png", {{"a", 0.9f}}));
    PageDecorationSettings settings = watermark_settings(editor_->documents);
    EXPECT_FALSE(apply_watermark_page_numbers(editor_->services, editor_->documents, settings))
        << "both are off";
    settings.watermark.enabled = true;
    EXPECT_TRUE(apply_watermark_page_numbers(editor_->services, editor_->documents, settings));
    EXPECT_FALSE(apply_watermark_page_numbers(editor_->services, editor_->documents, settings));
    EXPECT_TRUE(editor_->documents.tab()->has_unsaved_changes());
    editor_->documents.undo_last_action();
    EXPECT_FALSE(editor_->documents.tab()->content.watermark);
    EXPECT_FALSE(editor_->documents.tab()->has_unsaved_changes());

    EXPECT_EQ(set_page_fit_mode(editor_->services, editor_->documents, pdf_ops::PageScope::AllPages,
                                PageFitMode::FitA4Auto),
              1u);
    EXPECT_EQ(notices_.back(), "Đã đặt chuẩn A4 Tự động (Dọc/Ngang) cho 1 trang.");
    EXPECT_EQ(set_page_fit_mode(editor_->services, editor_->documents, pdf_ops::PageScope::AllPages,
                                PageFitMode::FitA4Auto),
              0u);
}

TEST_F(Overlays, PersonalDataIsCoveredOnItsOwnPage) {
    const TestPdfFile file(make_test_pdf({{test_pdf_text("nothing here", 100, 700)},
                                          {test_pdf_text("Email: an.nguyen@example.com", 100, 700)}}));
    open(file.path);
    RedactionReview review(editor_->services, editor_->documents);
    const auto search = [&] {
        review.scan_sensitive_info_command();
        EXPECT_TRUE(review.task().running());
        finish_background();
        return review.detections() ? review.detections()->size() : 0;
    };
    ASSERT_EQ(search(), 1u);
    editor_->documents.reverse_page_order();
    EXPECT_EQ(review.find_page((*review.detections())[0]), 0u);
    EXPECT_EQ(review.confirm_auto_redaction(RedactionStyle::PaperColor), 1u);
    EXPECT_FALSE(review.detections());
    ASSERT_EQ(editor_->documents.tab()->pages()[0]->redactions.size(), 1u);
    EXPECT_EQ(editor_->documents.tab()->pages()[0]->redactions[0].label, "Email: an.nguyen@example.com");

    // Covered already: nothing is added. Covered in part: the rest must go too.
    review.scan_sensitive_info();
    finish_background();
    EXPECT_EQ(editor_->documents.tab()->pages()[0]->redactions.size(), 1u);
    EXPECT_TRUE(notices_.back().starts_with("Không có gì mới để che: 1 mục")) << notices_.back();
    editor_->documents.undo_last_action();
    const NormRect whole = editor_->documents.tab()->pages()[0]->redactions.empty()
                               ? NormRect{0, 0, 0.2f, 1}
                               : editor_->documents.tab()->pages()[0]->redactions[0].rect;
    overlays_.add_redaction_area(0, {whole.x0, whole.y0, whole.x1, whole.y1});
    review.scan_sensitive_info();
    finish_background();
    EXPECT_EQ(editor_->documents.tab()->pages()[0]->redactions.size(), 2u);

    ASSERT_EQ(search(), 1u);
    editor_->documents.select_single_page(0);
    editor_->documents.rotate_selected_pages(true);
    EXPECT_EQ(review.confirm_auto_redaction(RedactionStyle::Black), 0u) << "turned since";
    EXPECT_EQ(notices_.back(), "Trang đã thay đổi sau khi quét. Hãy quét lại trước khi tiếp tục.");
    review.scan_sensitive_info_command();
    review.task().cancel();
    finish_background();
    EXPECT_FALSE(review.detections());
}

}  // namespace
}  // namespace lumora::gui
