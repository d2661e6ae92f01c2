#include "command/word_session.h"

#include <gtest/gtest.h>

#include "command/open_source.h"
#include "render/test_pdf.h"

namespace lumora::command {
namespace {

TEST(WordSession, TextWhereItIsKnownAndPicturesOfTheRest) {
    const TestPdfFile file(make_test_pdf({{""}, {""}, {test_pdf_text("Drawn", 72, 700, 30)}}));
    const auto context = create_command_context(file.path.parent_path() / "projects");
    const Document document = open_document_source(*context, file.path).value();
    for (std::uint64_t i = 0; i < 2; ++i) {
        Page page{.index = i, .width = 1000, .height = 1400, .status = PageStatus::Done};
        page.lines.push_back({.id = fmt::format("p{}-l0", i),
                              .polygon = box_polygon({100, 100, 500, 130}),
                              .text = "Dòng chữ",
                              .auto_text = "Dòng chữ"});
        ASSERT_TRUE(context->store->save_page(document.doc_id, page));
    }
    PageDocument arranged = new_pdf_document(1, file.path, 3);
    const auto pictures = [&] {
        const auto result = export_docx_via_word_session(*context, document, arranged, file.path).value();
        EXPECT_EQ(result.path.extension(), ".docx");
        EXPECT_EQ(result.pages, 3u);
        return result.pictures;
    };
    EXPECT_EQ(pictures(), 1u) << "the page that was never recognised";
    arranged.slots[0].rotation = 1;
    EXPECT_EQ(pictures(), 2u) << "its text stands upright";
    arranged.slots[1].redactions.push_back({.id = 1, .rect = {0, 0, 1, 0.2f}});
    EXPECT_EQ(pictures(), 3u);
    arranged = new_pdf_document(1, file.path, 3);
    arranged.page_numbers = PageNumberConfig{.enabled = true};
    EXPECT_EQ(pictures(), 3u);
}

}  // namespace
}  // namespace lumora::command
