#include <zip.h>

#include "command/page_image.h"
#include "export/html/page_html.h"
#include "gui/state/document_settings.h"
#include "gui/state/editor_fixture.h"
#include "gui/state/page_overlays.h"
#include "gui/state/redaction_review.h"
#include "gui/state/text_to_copy.h"
#include "pdf_ops/output/test_output.h"
#include "pdf_ops/pages/recognized_places.h"
#include "pdf_ops/pages/scan_edit.h"
#include "preprocess/transform.h"
#include "store/record_json.h"

// What is covered stays covered, whatever is done with the page and in whatever form it leaves.
namespace lumora::gui {
namespace {

// Everything secret is printed in blue, everything else in black.
const std::string page_content =
    test_pdf_text("Notice of the town council", 90, 760) + "0 0 1 rg " +
    test_pdf_text("Yellow jasmine", 90, 700) + "0 g " +
    test_pdf_text("All residents are invited to attend", 90, 640) + "0 0 1 rg " +
    test_pdf_text("Bravo tulips", 90, 580) + "0 g " + test_pdf_text("Email:", 90, 520) + "0 0 1 rg " +
    test_pdf_text("charlie@example.com", 160, 520) +
    "0 g 2 w 90 400 m 490 400 l 90 440 m 490 440 l 90 480 m 490 480 l 90 400 m 90 480 l 290 400 m 290 480 l "
    "490 400 m 490 480 l S " +
    test_pdf_text("Budget", 110, 452) + test_pdf_text("Amount", 310, 452) +
    test_pdf_text("Repairs", 110, 412) + "0 0 1 rg " + test_pdf_text("Delta lilacs", 310, 412) + "0 g " +
    test_pdf_text("The meeting begins at eight", 90, 340);
// Words, because a random identifier can hold any digits.
const std::vector<std::string> secrets = {"Yellow",  "jasmine",     "Bravo", "tulips",
                                          "charlie", "example.com", "Delta", "lilacs"};

bool is_blue(const std::uint8_t* pixel) {
    return pixel[2] > pixel[0] + 70 && pixel[2] > pixel[1] + 70;
}

// The blue print of a picture, line by line.
std::vector<Box> blue_lines(const RgbImage& picture) {
    std::vector<Box> lines;
    for (std::uint32_t y = 0; y < picture.height(); ++y)
        for (std::uint32_t x = 0; x < picture.width(); ++x) {
            if (!is_blue(&picture.row(y)[std::size_t{x} * 3])) continue;
            const Box pixel{static_cast<float>(x), static_cast<float>(y), static_cast<float>(x + 1),
                            static_cast<float>(y + 1)};
            if (lines.empty() || pixel.y0 > lines.back().y1 + 12)
                lines.push_back(pixel);
            else
                lines.back() = united(lines.back(), pixel);
        }
    return lines;
}

class Covers : public EditorTest {
  protected:
    // The same page as a scan that lies askew, or as it came from a word processor, with all that such a
    // file says of its text elsewhere.
    std::filesystem::path write_source(bool scan) {
        const auto pdf = folder_ / "notice.pdf";
        std::ofstream(pdf, std::ios::binary) << assemble_test_pdf(
            {"<< /Type /Catalog /Pages 2 0 R /Outlines 6 0 R /Metadata 8 0 R /Names << "
             "/EmbeddedFiles << /Names [(a) << /Type /Filespec /F (Yellow jasmine) /EF << "
             "/F 9 0 R >> >>] >> >> >>",
             "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
             "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595.28 841.89] /Contents 4 0 R "
             "/Resources << /Font << /F 5 0 R >> >> /Annots [10 0 R] >>",
             test_pdf_stream(page_content), "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
             "<< /First 7 0 R /Last 7 0 R /Count 1 >>",
             "<< /Title (Bravo tulips) /Parent 6 0 R /Dest [3 0 R /Fit] >>",
             test_pdf_stream("<x>Yellow jasmine</x>", "/Type /Metadata /Subtype /XML"),
             test_pdf_stream("Bravo tulips", "/Type /EmbeddedFile"),
             "<< /Type /Annot /Subtype /Text /Rect [0 0 1 1] /Contents (Delta lilacs) >>"},
            "/Info << /Title (Yellow jasmine) >>");
        if (!scan) return pdf;
        const auto picture = context_->pdf.render_pdf_page(pdf, 0, 200).value();
        const auto path = folder_ / "notice.png";
        std::ofstream(path, std::ios::binary)
            << encode_png(preprocess::rotate_image_by_angle(picture, 2.5f), 200).value();
        return path;
    }

    [[nodiscard]] RgbImage picture(bool processed) const {
        return command::load_page_image_by_kind(*context_, *editor_->documents.resolve_page_store(0), 0,
                                                processed)
            .value()
            .image;
    }

    // Yellow and the table's cell by hand on the page as it came, Bravo on the straightened picture, and
    // the address by the search for personal data.
    std::vector<RedactionArea> cover_all() {
        PageOverlays overlays(editor_->documents, editor_->display);
        const RgbImage raw = picture(false);
        const auto lines = blue_lines(raw);
        EXPECT_EQ(lines.size(), 4u);
        const auto width = static_cast<float>(raw.width()), height = static_cast<float>(raw.height());
        for (const std::size_t line : {0, 3}) {
            const Box& box = lines[line];
            overlays.add_redaction_area(0, {(box.x0 - 3) / width, (box.y0 - 3) / height, (box.x1 + 3) / width,
                                            (box.y1 + 3) / height});
        }
        const Box straight = blue_lines(picture(true)).at(1);
        const pdf_ops::RecognizedPlaces places(*editor_->page.record(),
                                               *editor_->documents.tab()->pages()[0]);
        overlays.add_redaction_area(
            0, places.on_page({straight.x0 - 3, straight.y0 - 3, straight.x1 + 3, straight.y1 + 3}).value(),
            RedactionStyle::PaperColor);
        RedactionReview review(editor_->services, editor_->documents);
        review.scan_sensitive_info();
        finish_background();
        return editor_->documents.tab()->pages()[0]->redactions;
    }

    void expect_text_without_secrets(const std::string& text) {
        for (const std::string& secret : secrets)
            EXPECT_EQ(text.find(secret), text.npos) << "..." << text.substr(text.find(secret), 60);
    }

    void expect_picture_without_secrets(const RgbImage& picture) {
        for (const Box& left : blue_lines(picture))
            EXPECT_LT(left.width() * left.height(), 12) << left.x0 << ", " << left.y0;
    }

    void expect_pdf_without_secrets(const std::filesystem::path& path) {
        pdf_ops::OpenPdf file(content_of(path));
        expect_text_without_secrets(file.all_text() + file.pdf.getTrailer().unparseResolved());
        for (std::uint32_t page = 0; page < file.pdf.getAllPages().size(); ++page)
            expect_picture_without_secrets(context_->pdf.render_pdf_page(path, page, 150).value());
    }

    // Word and Excel files.
    void expect_package_without_secrets(const std::filesystem::path& path) {
        zip_t* package = zip_open(path.c_str(), ZIP_RDONLY, nullptr);
        ASSERT_TRUE(package);
        for (zip_int64_t i = 0; i < zip_get_num_entries(package, 0); ++i) {
            const auto index = static_cast<zip_uint64_t>(i);
            zip_stat_t about;
            zip_stat_index(package, index, 0, &about);
            std::string part(about.size, '\0');
            zip_file_t* file = zip_fopen_index(package, index, 0);
            zip_fread(file, part.data(), part.size());
            zip_fclose(file);
            SCOPED_TRACE(about.name);
            if (const auto picture = decode_image(part))
                expect_picture_without_secrets(*picture);
            else
                expect_text_without_secrets(part);
        }
        zip_discard(package);
    }

    void expect_nothing_leaves() {
        for (const char* format : {"txt", "json", "xlsx", "docx"}) {
            SCOPED_TRACE(format);
            const auto path = folder_ / (std::string("out.") + format);
            std::filesystem::remove(path);
            editor_->writing.export_document(format, path);
            finish_background();
            ASSERT_TRUE(std::filesystem::exists(path)) << notices_.back();
            const std::string content = content_of(path);
            if (content.starts_with("PK")) {
                expect_package_without_secrets(path);
            } else {
                expect_text_without_secrets(content);
                EXPECT_NE(content.find("residents"), content.npos) << "the rest is there";
            }
        }
        const auto pdf = folder_ / "saved.pdf";
        std::filesystem::remove(pdf);
        editor_->writing.save_document_to_path(pdf);
        finish_background();
        expect_pdf_without_secrets(pdf);
        for (std::size_t page = 0; page < editor_->documents.page_count(); ++page) {
            editor_->documents.go_to_page(page);
            if (const auto copied = page_to_copy(*editor_)) {
                expect_text_without_secrets(to_json(*copied, JsonStyle::Compact));
                expect_text_without_secrets(build_page_word_html(*copied).value_or(RichText()).html);
            }
        }
    }
};

TEST_F(Covers, StayWhateverIsDoneWithThePage) {
    const auto other = write_scan("other.png", {{"residents of another page", 0.9f}});
    EditorState* editor = editor_.get();
    const auto edit_line_with = [&](const char* part, const std::string& text) {
        for (const Line& line : editor->page.record()->lines)
            if (line.text.contains(part)) {
                editor->text.begin_line_text_edit(std::string(line.id));
                type(text);
                ASSERT_TRUE(editor->text.commit_pending_text_edit());
                return;
            }
        FAIL() << part;
    };
    struct Case {
        const char* name;
        std::function<void(PageOverlays&)> change;
    };
    const Case cases[] = {
        {"nothing", [](auto&) {}},
        {"turned", [&](auto&) { editor->documents.rotate_selected_pages(true); }},
        {"turned over, and half of it undone",
         [&](auto&) {
             editor->documents.rotate_selected_pages(false);
             editor->documents.rotate_selected_pages(false);
             editor->documents.undo_last_action();
         }},
        {"moved behind another page", [&](auto&) { editor->documents.reverse_page_order(); }},
        {"another page deleted",
         [&](auto&) {
             editor->documents.select_single_page(1);
             editor->documents.delete_pages();
         }},
        {"deleted and brought back",
         [&](auto&) {
             editor->documents.delete_pages();
             editor->documents.undo_last_action();
         }},
        {"copied, and the first one deleted",
         [&](auto&) {
             editor->documents.duplicate_pages();
             editor->documents.select_single_page(0);
             editor->documents.delete_pages();
         }},
        {"covers undone and done again",
         [&](auto&) {
             for (int i = 0; i < 4; ++i) ASSERT_TRUE(editor->documents.undo_last_action());
             EXPECT_TRUE(editor->documents.tab()->pages()[0]->redactions.empty());
             for (int i = 0; i < 4; ++i) ASSERT_TRUE(editor->documents.redo_last_undone());
         }},
        {"a cover pulled away and back",
         [&](PageOverlays& overlays) {
             const OverlayRef area{OverlayKind::Redaction,
                                   editor->documents.tab()->pages()[0]->redactions[0].id};
             for (const float way : {0.2f, -0.2f}) {
                 ASSERT_TRUE(overlays.begin_overlay_drag(area, false, {0.5f, 0.5f}));
                 overlays.drag_overlay({0.5f, 0.5f + way});
                 EXPECT_TRUE(overlays.commit_overlay_move());
             }
         }},
        {"put on A4",
         [&](auto&) {
             set_page_fit_mode(editor->services, editor->documents, pdf_ops::PageScope::AllPages,
                               PageFitMode::FitA4Landscape);
         }},
        {"covered texts corrected",
         [&](auto&) {
             edit_line_with("Yellow", "Yellow jasmine again");
             edit_line_with("Email", "Email charlie@example.com");
         }},
        {"cleaned",
         [&](auto&) {
             const PageSlot before = *editor->documents.tab()->pages()[0];
             const auto after =
                 pdf_ops::apply_page_slot_operation(*context_, before, pdf_ops::ScanEditKind::Beautify, {})
                     .value();
             ASSERT_TRUE(editor->documents.replace_document_page_slots(editor->documents.tab()->id, "x",
                                                                       {{{before, after}}}));
         }},
        {"read again, a region too",
         [&](auto&) {
             editor->recognition.reprocess_current_page();
             finish_background();
             ASSERT_TRUE(
                 editor->rereadings.prepare_region_reading(command::RegionRecognitionMode::RecognizeText));
             ASSERT_TRUE(editor->rereadings.recognize_region(
                 {0.1f, 0.1f, 0.6f, 0.35f}, command::RegionRecognitionMode::RecognizeText, [](bool) {}));
             finish_background();
         }},
        {"read again as it was turned",
         [&](auto&) {
             editor->documents.rotate_selected_pages(true);
             editor->recognition.reprocess_current_page();
             finish_background();
         }},
        {"saved, opened and read",
         [&](auto&) {
             editor->writing.save_document_to_path(folder_ / "covered.pdf");
             finish_background();
             open(folder_ / "covered.pdf");
             editor->recognition.start_ocr_for_selection(false);
             finish_background();
         }},
    };
    for (const bool scan : {true, false}) {
        SCOPED_TRACE(scan ? "scan" : "digital page");
        const auto source = write_source(scan);
        open(source);
        editor = editor_.get();
        editor->recognition.start_ocr_for_selection(true);
        finish_background();
        const auto covers = cover_all();
        ASSERT_EQ(covers.size(), 4u);
        editor_->files.close_tab(0);  // nothing is to be restored
        finish_background();
        const auto projects = folder_ / "projects", recognised = folder_ / "recognised";
        constexpr auto everything = std::filesystem::copy_options::recursive;
        std::filesystem::remove_all(recognised);
        std::filesystem::copy(projects, recognised, everything);
        // What differs with digital pages is their own text, whatever is done with them.
        for (const Case& c : std::span(cases).first(scan ? std::size(cases) : 3)) {
            SCOPED_TRACE(c.name);
            std::filesystem::remove_all(projects);
            std::filesystem::copy(recognised, projects, everything);
            restart();
            editor = editor_.get();
            editor->files.open_files({source, other});
            finish_background();
            PageOverlays overlays(editor->documents, editor->display);
            editor->documents.select_single_page(0);
            for (const RedactionArea& cover : covers) overlays.add_redaction_area(0, cover.rect, cover.kind);
            c.change(overlays);
            expect_nothing_leaves();
        }
    }
}

}  // namespace
}  // namespace lumora::gui
