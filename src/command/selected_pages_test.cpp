#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "command/export.h"
#include "command/export_job.h"
#include "command/open_source.h"
#include "render/test_pdf.h"
#include "store/image_file.h"

namespace lumora::command {
namespace {

Line line_of(std::string id, std::string text) {
    Line line;
    line.id = std::move(id);
    line.text = line.auto_text = std::move(text);
    return line;
}

TEST(SelectedPages, FollowTheOrderOfTheirPlaces) {
    const TestPdfFile file(make_test_pdf({{""}, {""}, {""}}));
    const auto folder = file.path.parent_path();
    std::ofstream(folder / "scan.png", std::ios::binary)
        << encode_png(RgbImage::create(9, 9).value()).value();
    const auto context = create_command_context(folder / "projects");
    const Document document = open_document_source(*context, file.path).value();
    const Document scan = open_document_source(*context, folder / "scan.png").value();

    Page third{.index = 2, .status = PageStatus::Done, .lines = {line_of("p2-l0", "third")}};
    ASSERT_TRUE(context->store->save_page(document.doc_id, third));
    ASSERT_TRUE(context->store->save_page(document.doc_id, {.index = 1, .status = PageStatus::Failed}));
    ASSERT_TRUE(context->store->save_page(
        scan.doc_id, {.index = 0, .status = PageStatus::Done, .lines = {line_of("p0-l0", "scan")}}));

    const std::vector<PageSlot> places = {{.source = {file.path, 2, true}},
                                          {.source = {folder / "absent.png"}},
                                          {.source = {file.path, 1, true}},
                                          {.source = {folder / "scan.png"}}};
    const auto [selected, origins] = collect_selected_export_pages(*context, document, places);
    ASSERT_EQ(selected.size(), 2u);
    EXPECT_EQ(selected[0].index, 0u);
    EXPECT_EQ(selected[0].lines[0].id, "p0-l0");
    EXPECT_EQ(origins[0].index, 2u);
    EXPECT_EQ(selected[1].index, 3u);
    EXPECT_EQ(selected[1].lines[0].id, "p3-l0");
    EXPECT_EQ(origins[1].project_id, scan.doc_id);

    const auto [path, count] =
        export_selected_pages(*context, document, places, "TXT", folder / "report.final").value();
    EXPECT_EQ(path, folder / "report.txt");
    EXPECT_EQ(count, 2u);
    std::ifstream text(path);
    const std::string content{std::istreambuf_iterator<char>(text), {}};
    EXPECT_LT(content.find("third"), content.find("scan"));
    EXPECT_NE(content.find("scan"), content.npos);

    EXPECT_TRUE(export_selected_pages(*context, document, places, "Word", folder / "report"));
    EXPECT_GT(std::filesystem::file_size(folder / "report.docx"), 1000u);

    PageDocument arranged = new_pdf_document(1, file.path, 3);
    arranged.slots.erase(arranged.slots.begin());
    const std::string id = start_export_job(*context, {document, arranged, "docx", folder / "job"}).value();
    JobSnapshot job;
    while ((job = context->jobs->get_job_snapshot(id).value()).status == JobStatus::Running)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_EQ(job.status, JobStatus::Done);
    EXPECT_EQ(job.done, 2u);
    EXPECT_EQ(job.picture_pages, 1u) << "the page that could not be read";
    EXPECT_EQ(job.output, folder / "job.docx");
    EXPECT_TRUE(std::filesystem::exists(job.output));
    const auto stop = [](std::size_t) { return fail("genug"); };
    EXPECT_FALSE(export_selected_pages(*context, document, places, "docx", folder / "none", stop));
    EXPECT_FALSE(std::filesystem::exists(folder / "none.docx"));

    EXPECT_EQ(collect_selected_export_pages(*context, document, {}).pages.size(), 1u);
    EXPECT_EQ(export_document_to_file(*context, document.doc_id, "xls", path).error().message,
              "Định dạng xuất không được hỗ trợ: xls");
}

}  // namespace
}  // namespace lumora::command
