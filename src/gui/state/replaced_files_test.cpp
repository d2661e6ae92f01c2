#include "command/page_image.h"
#include "gui/state/editor_fixture.h"
#include "render/test_pdf.h"

// Scanners write the same name again and again, while the sheet before is still being worked on.
namespace lumora::gui {
namespace {

class ReplacedFiles : public EditorTest {
  protected:
    void correct_first_line(const std::string& text) {
        editor_->text.begin_line_text_edit("p0-l0");
        type(text);
        ASSERT_TRUE(editor_->text.commit_pending_text_edit());
    }

    std::filesystem::path write_pdf(const std::string& name, const std::string& text) {
        const auto path = folder_ / name;
        std::ofstream(path, std::ios::binary) << assemble_test_pdf(
            {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
             "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595.28 841.89] /Contents 4 0 R "
             "/Resources << /Font << /F 5 0 R >> >> >>",
             test_pdf_stream(test_pdf_text(text, 90, 700)),
             "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>"});
        return path;
    }

    std::string text_of(const std::filesystem::path& pdf) {
        const auto lines = context_->pdf.extract_pdf_page_text(pdf, 0).value();
        std::string all;
        for (const PdfTextSpan& line : lines) all += line.text;
        return all;
    }
};

TEST_F(ReplacedFiles, OpenAsDocumentsOfTheirOwn) {
    const auto scan = write_scan("scan.png", {{"tờ một", 0.5f}});
    open(scan);
    correct_first_line("TỜ MỘT");
    write_scan("scan.png", {{"tờ hai", 0.5f}});
    open(scan);
    ASSERT_EQ(editor_->documents.tabs().size(), 2u);
    EXPECT_EQ(stored_text(0), "tờ hai");
    open(scan);
    EXPECT_EQ(editor_->documents.tabs().size(), 2u);
    editor_->documents.switch_to_tab(0);
    EXPECT_EQ(stored_text(0), "TỜ MỘT");
}

TEST_F(ReplacedFiles, LeaveThePagesThatWereInsertedBefore) {
    const auto scan = write_scan("scan.png", {{"tờ một", 0.5f}});
    open(scan);
    correct_first_line("TỜ MỘT");
    write_scan("scan.png", {{"tờ hai", 0.5f}});
    editor_->files.insert_pages_from_files({scan});
    finish_background();
    std::filesystem::remove(scan);
    ASSERT_EQ(editor_->documents.page_count(), 2u);
    EXPECT_EQ(stored_page(0).lines[0].text, "TỜ MỘT");
    EXPECT_EQ(stored_page(1).lines[0].text, "tờ hai");

    editor_->writing.save_document_to_path(folder_ / "all.pdf");
    editor_->writing.export_document("txt", folder_ / "all");
    editor_->writing.export_document("docx", folder_ / "all");
    finish_background();
    // Each picture is one pixel higher than the one before.
    const auto sizes = context_->pdf.read_pdf_page_sizes(folder_ / "all.pdf").value();
    ASSERT_EQ(sizes.size(), 2u);
    EXPECT_LT(sizes[0].height, sizes[1].height);
    const std::string text = content_of(folder_ / "all.txt");
    EXPECT_LT(text.find("TỜ MỘT"), text.find("tờ hai"));
    EXPECT_TRUE(std::filesystem::exists(folder_ / "all.docx"));
}

TEST_F(ReplacedFiles, LeaveThePagesOfAnOpenPdf) {
    const auto pdf = write_pdf("scan.pdf", "first sheet");
    open(pdf);
    write_pdf("scan.pdf", "second sheet that is longer");
    const auto shown =
        command::load_page_image_by_kind(*context_, *editor_->documents.resolve_page_store(0), 0, false)
            .value()
            .image;
    editor_->writing.save_document_to_path(folder_ / "saved.pdf");
    editor_->recognition.start_ocr_for_selection(false);
    finish_background();
    EXPECT_EQ(text_of(folder_ / "saved.pdf"), "first sheet");
    const auto saved = context_->pdf.render_pdf_page(folder_ / "saved.pdf", 0, 120).value();
    EXPECT_TRUE(std::ranges::equal(shown.bytes(), saved.bytes()));
    ASSERT_TRUE(editor_->page.record());
    EXPECT_EQ(editor_->page.record()->lines.at(0).text, "first sheet");

    // Nothing is kept of closed documents but what was recognised.
    const std::filesystem::path copy = editor_->documents.tab()->pages()[0]->source.path;
    EXPECT_TRUE(std::filesystem::exists(copy));
    editor_->files.close_tab(0);
    finish_background();
    EXPECT_FALSE(std::filesystem::exists(copy));
}

}  // namespace
}  // namespace lumora::gui
