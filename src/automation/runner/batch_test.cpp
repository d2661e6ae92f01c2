#include "automation/runner/batch.h"

#include <gtest/gtest.h>

#include <fstream>

#include "base/test_folder.h"
#include "command/open_source.h"
#include "pdf_ops/output/test_output.h"
#include "platform/files.h"
#include "render/test_pdf.h"
#include "store/image_file.h"

namespace lumora::automation {
namespace {

TEST(PresetBatch, RunsInTheBackgroundAndStopsWhenAsked) {
    const TestFolder folder;
    std::vector<std::filesystem::path> files;
    for (const char* name : {"a.png", "b.png", "c.png"}) {
        files.push_back(folder / name);
        std::ofstream(files.back()) << encode_png(RgbImage::create(300, 400).value()).value();
    }
    const AutomationPreset preset{.steps = {AutoTrimMargins{}}};
    for (const bool cancel : {false, true}) {
        const auto status = std::make_shared<Guarded<BatchRunStatus>>();
        {
            CommandContext context(folder / "projects", isolated_pdf_reader());
            const auto id = start_batch_automation(context, preset, files, {folder / "out", ""}, 2, status);
            ASSERT_TRUE(id);
            if (cancel) context.jobs->cancel_job(*id);
            while (status->lock()->running) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        const auto end = status->lock();
        EXPECT_EQ(end->results.size(), 3u);
        EXPECT_EQ(end->cancelled, cancel);
        if (!cancel) {
            EXPECT_EQ(end->pages_done, 1u) << "of the last file";
        }
        for (const auto& outcome : end->results) EXPECT_TRUE(cancel || !outcome.error) << *outcome.error;
    }
    EXPECT_TRUE(std::filesystem::exists(folder / "out/c_orvi.pdf"));
}

// Scanners write each document to the same name.
TEST(PresetBatch, AResultIsOfTheFileThatItBeganWith) {
    const TestFolder folder;
    const auto write = [&](const std::string& text) {
        const TestPdfPage page{test_pdf_text(text, 50, 500)};
        std::ofstream(folder / "scan.pdf") << make_test_pdf({page, page, page});
    };
    write("first");
    PresetRunOptions options{folder / "out", "{name}"};
    options.progress = [&](std::string_view, std::size_t, std::size_t) { write("second"); };
    CommandContext context(folder / "projects", isolated_pdf_reader());
    const auto outcomes =
        run_preset_batch(context, {.steps = {AutoTrimMargins{}}}, {{folder / "scan.pdf"}}, options, 1, false);
    ASSERT_FALSE(outcomes[0].error) << *outcomes[0].error;
    const auto texts = isolated_pdf_reader().extract_pdf_range_words(outcomes[0].outputs.at(0), 0, 3);
    ASSERT_TRUE(texts);
    for (const auto& page : *texts) EXPECT_EQ(page.at(0).text, "first");
}

TEST(PresetBatch, CoversWhatAUserTyped) {
    const TestFolder folder;
    std::ofstream(folder / "scan.png") << encode_png(RgbImage::create(600, 800).value()).value();
    CommandContext context(folder / "projects", isolated_pdf_reader());
    const Document document = command::open_document_source(context, folder / "scan.png").value();
    Page page{.width = 600, .height = 800, .status = PageStatus::Done};
    page.lines.push_back({.id = "p0-l0",
                          .polygon = box_polygon({60, 80, 300, 96}),
                          .text = "Số CCCD: 001085012345",
                          .status = TextStatus::Edited});
    ASSERT_TRUE(context.store->save_page(document.doc_id, page));
    for (const bool cover : {false, true}) {
        AutomationPreset preset{.steps = {ExportDocx{}, AutoRenameFromOcr{}}};
        if (cover) preset.steps.emplace_back(AutoRedactPatterns{});
        const auto outcomes = run_preset_batch(context, preset, {{folder / "scan.png"}},
                                               {folder / (cover ? "covered" : "open"), ""}, 1, false);
        ASSERT_FALSE(outcomes[0].error) << *outcomes[0].error;
        const std::string name = outcomes[0].outputs.back().filename();
        EXPECT_EQ(name.contains("001085012345"), !cover) << name;
    }
}

TEST(PresetBatch, CoveringTakesAuthorsOfCommentsOffPagesWithNothingToCover) {
    const TestFolder folder;
    std::ofstream(folder / "letter.pdf") << make_test_pdf(
        {{.content = test_pdf_text("Nothing", 50, 500),
          .attributes = "/MediaBox [0 0 595 842] /Annots [<< /Type /Annot /Subtype /Text /Rect [9 9 30 30] "
                        "/T (Le Van An) /Contents (see) >>]"}});
    CommandContext context(folder / "projects", isolated_pdf_reader());
    for (const bool compress : {false, true}) {
        AutomationPreset preset{.steps = {AutoRedactPatterns{}}};
        if (compress) preset.steps.emplace_back(CompressPdf{200, 70});
        const auto outcomes =
            run_preset_batch(context, preset, {{folder / "letter.pdf"}}, {folder / "out", ""}, 1, false);
        ASSERT_FALSE(outcomes[0].error) << *outcomes[0].error;
        const std::string text = pdf_ops::OpenPdf(content_of(outcomes[0].outputs.at(0))).all_text();
        EXPECT_TRUE(text.contains("see"));
        EXPECT_FALSE(text.contains("Le Van An")) << (compress ? "compressed" : "as it is");
    }
}

TEST(PresetBatch, CoversAreNoPicturesInWord) {
    const TestFolder folder;
    TestPdfPage page;
    int y = 700;
    for (const char* line : {"Email: an@mail.com", "CCCD: 001085012345", "Phone: 0912345678", "Nothing else"})
        page.content += test_pdf_text(line, 50, y -= 30, 12);
    std::ofstream(folder / "letter.pdf") << make_test_pdf({page});
    CommandContext context(folder / "projects", isolated_pdf_reader());
    const auto outcomes = run_preset_batch(context, {.steps = {AutoRedactPatterns{}, ExportDocx{}}},
                                           {{folder / "letter.pdf"}}, {folder / "out", ""}, 1, false);
    ASSERT_FALSE(outcomes[0].error) << *outcomes[0].error;
    const std::string word =
        read_file(open_regular_file_limited(outcomes[0].outputs.back(), 1 << 20).value(), 1 << 20).value();
    EXPECT_TRUE(word.contains("word/document.xml"));
    EXPECT_FALSE(word.contains("word/media"));
}

}  // namespace
}  // namespace lumora::automation
