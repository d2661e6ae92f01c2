#include "command/open_source.h"

#include <gtest/gtest.h>

#include <fstream>

#include "base/test_folder.h"
#include "command/page_image.h"
#include "store/image_file.h"

namespace lumora::command {
namespace {

namespace fs = std::filesystem;

class OpenSourceTest : public testing::Test {
  protected:
    fs::path write_image(const fs::path& name, std::uint8_t gray) {
        const auto image = RgbImage::create(30, 20, gray);
        std::ofstream(root_ / name, std::ios::binary) << encode_png(*image).value();
        return root_ / name;
    }

    const TestFolder root_;
    const std::unique_ptr<CommandContext> context_ = create_command_context(root_ / "projects");
};

TEST_F(OpenSourceTest, FindsTheProjectOfAFileAgain) {
    const fs::path scan = write_image("Hợp đồng.png", 200);
    Document document = open_document_source(*context_, scan).value();
    EXPECT_EQ(document.doc_id, "Hợp đồng_" + document.source_hash.substr(0, 8));
    EXPECT_EQ(document.pages.at(0).status, PageStatus::Pending);
    const auto raw = context_->store->page_image_path(document.doc_id, 0, PageImageKind::Raw).value();
    EXPECT_EQ(load_image_with_limits(raw)->width(), 30u);

    document.options.dpi = 200;
    ASSERT_TRUE(context_->store->save_document(document));
    const auto revision = context_->store->revision();
    EXPECT_EQ(open_document_source(*context_, scan).value(), document);
    EXPECT_EQ(context_->store->revision(), revision);
    EXPECT_EQ(resolve_project_id_for_source(*context_->store, scan).value(), document.doc_id);

    // Moved: the same project, which must not look for its source at the old place.
    fs::create_directory(root_ / "new");
    fs::rename(scan, root_ / "new" / scan.filename());
    const Document moved = open_document_source(*context_, root_ / "new" / scan.filename()).value();
    EXPECT_EQ(moved.options.dpi, 200);
    EXPECT_EQ(moved.source_path, root_ / "new" / scan.filename());
}

TEST_F(OpenSourceTest, TextsGoAlongWithARenamedFile) {
    const fs::path scan = write_image("scan.png", 200), renamed = root_ / "Quyết định 12.png";
    const Document document = open_document_source(*context_, scan).value();
    ASSERT_TRUE(context_->store->save_page(document.doc_id, {.index = 0, .status = PageStatus::Done}));
    fs::copy_file(scan, renamed);
    EXPECT_EQ(open_document_source(*context_, renamed)->pages.size(), 1u);  // a copy: another document
    fs::remove_all(root_ / "projects" / compute_project_identity(renamed)->project_id);
    fs::remove(scan);
    const Document now = open_document_source(*context_, renamed).value();
    EXPECT_EQ(now.source_path, renamed);
    ASSERT_TRUE(context_->store->load_page(now.doc_id, 0));

    // Each goes its own way from here.
    ASSERT_TRUE(context_->store->save_page(now.doc_id, {.index = 0, .status = PageStatus::Failed}));
    EXPECT_EQ(context_->store->load_page(document.doc_id, 0)->status, PageStatus::Done);
}

TEST_F(OpenSourceTest, HoldsEveryPageOfAFax) {
    const fs::path fax = fs::path(TEST_IMAGES) / "three-pages.tiff";
    Document document = open_document_source(*context_, fax).value();
    ASSERT_EQ(document.page_count, 3u);
    EXPECT_EQ(load_page_image_by_kind(*context_, document, 2, true)->image.width(), 50u);

    // What was corrected when only the first page was known stays.
    ASSERT_TRUE(context_->store->save_page(document.doc_id, {.index = 0, .status = PageStatus::Done}));
    document.page_count = 1, document.pages.resize(1);
    ASSERT_TRUE(context_->store->save_document(document));
    EXPECT_EQ(open_document_source(*context_, fax)->pages.size(), 3u);
    EXPECT_TRUE(context_->store->load_page(document.doc_id, 0));
}

TEST_F(OpenSourceTest, ForgetsThePagesOfOtherContent) {
    const fs::path scan = write_image("scan.png", 200);
    Document document = open_document_source(*context_, scan).value();
    ASSERT_TRUE(context_->store->save_page(document.doc_id, {.index = 0, .status = PageStatus::Done}));
    document.source_hash.back() ^= 1;
    ASSERT_TRUE(context_->store->save_document(document));
    EXPECT_EQ(open_document_source(*context_, scan)->pages[0].status, PageStatus::Pending);
    EXPECT_TRUE(context_->store->load_page(document.doc_id, 0).error().is_not_found());
}

TEST_F(OpenSourceTest, KeepsThePagesWhenOnlyTheDocumentIsLost) {
    const fs::path scan = write_image("scan.png", 200);
    const Document document = open_document_source(*context_, scan).value();
    ASSERT_TRUE(context_->store->save_page(document.doc_id, {.index = 0, .status = PageStatus::Done}));
    std::ofstream(root_ / "projects" / document.doc_id / "document.json") << "{";
    EXPECT_TRUE(open_document_source(*context_, scan));
    EXPECT_EQ(context_->store->load_page(document.doc_id, 0)->status, PageStatus::Done);
}

TEST_F(OpenSourceTest, LeavesNoProjectOfABrokenFile) {
    std::ofstream(root_ / "broken.png") << "\x89PNG\r\n";
    EXPECT_FALSE(open_document_source(*context_, root_ / "broken.png"));
    EXPECT_FALSE(fs::exists(root_ / "projects"));
    EXPECT_EQ(open_document_source(*context_, root_ / "absent.png").error().message,
              "Không thể mở " + (root_ / "absent.png").string());
}

TEST_F(OpenSourceTest, AsksForAnotherNameWhereTheRecordCannotKeepIt) {
    const fs::path file = root_ / "h\xEE.pdf";  // from another system's archive
    std::ofstream(file) << "%PDF-1.5";
    const auto opened = open_document_source(*context_, file);
    ASSERT_FALSE(opened);
    EXPECT_NE(opened.error().message.find("đổi tên"), std::string::npos);
}

TEST_F(OpenSourceTest, NamesProjectsWithinTheLimitsOfFolders) {
    std::string letters;
    for (int i = 0; i < 80; ++i) letters += "ệ";  // 3 bytes each
    struct Case {
        std::string name;
        std::string stem;
    };
    for (const auto& [name, stem] : {Case{letters + ".png", letters},
                                     {"scan.final.png", "scan.final"},
                                     {".pdf", ".pdf"},
                                     {"a\\b.png", "a_b"},
                                     {"\xFF.png", "document"}}) {
        const auto identity = compute_project_identity(write_image(name, 1)).value();
        EXPECT_EQ(identity.project_id, stem + "_" + identity.source_hash.substr(0, 8));
    }
    // 84 letters fill a file name, which leaves no room for the hash.
    const auto identity = compute_project_identity(write_image(letters + "ệệệệ", 1)).value();
    EXPECT_EQ(identity.project_id.size(), 82 * 3 + 9u);
}

TEST(SourceKind, GoesByTheExtension) {
    for (const char* name : {"a.pdf", "a.PDF", "a.b.Pdf"}) EXPECT_TRUE(is_pdf_source(name)) << name;
    for (const char* name : {".pdf", "a.pdf.png", "pdf", "a.pdfx"}) EXPECT_FALSE(is_pdf_source(name)) << name;
}

}  // namespace
}  // namespace lumora::command
