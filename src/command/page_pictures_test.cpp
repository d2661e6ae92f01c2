#include "command/page_pictures.h"

#include <gtest/gtest.h>

#include <semaphore>

#include "command/open_source.h"
#include "render/test_pdf.h"

namespace lumora::command {
namespace {

TEST(PagePictures, ComeInTheBackgroundAndAgainAfterAChange) {
    const TestPdfFile file(make_test_pdf({{test_pdf_text("One", 72, 700, 30)}, {""}}));
    const auto context = create_command_context(file.path.parent_path() / "projects");
    const Document document = open_document_source(*context, file.path).value();
    std::counting_semaphore<> arrived(0);
    PagePictures pictures(*context, [&] { arrived.release(); });
    const PagePictures::Wanted page{.page = 0};
    const PagePictures::Wanted thumbnail{.page = 1, .longest_side = 100};
    EXPECT_FALSE(pictures.get(document, page));
    EXPECT_FALSE(pictures.get(document, thumbnail));
    arrived.acquire();
    arrived.acquire();
    const auto first = pictures.get(document, page)->value();
    EXPECT_EQ(first->image.width(), 992u) << "of A4 at 120 dpi";
    EXPECT_EQ(pictures.get(document, page)->value(), first) << "kept";
    EXPECT_EQ(pictures.get(document, thumbnail)->value()->image.height(), 100u);

    // As after a recognition: picture first, then the record.
    const RgbImage processed = RgbImage::create(30, 40).value();
    ASSERT_TRUE(context->store->save_page_image(document.doc_id, 0, PageImageKind::Processed, processed));
    ASSERT_TRUE(context->store->save_page(document.doc_id, {.index = 0, .status = PageStatus::Done}));
    EXPECT_EQ(pictures.get(document, page)->value(), first) << "until the new one has come";
    arrived.acquire();
    const auto second = pictures.get(document, page)->value();
    EXPECT_EQ(second->image.width(), 30u);
    EXPECT_TRUE(second->is_processed);

    // Arranged pages show the stored picture too, unless a small one will do.
    const auto width = [&](const Document* own, float dpi) {
        return load_page_slot_image(*context, own, {file.path, 0, true}, true, dpi)->image.width();
    };
    EXPECT_EQ(width(&document, 90), 30u);
    EXPECT_EQ(width(&document, 72), 595u);
    EXPECT_EQ(width(nullptr, 144), 1191u);

    EXPECT_FALSE(pictures.get(document, {.page = 2}));
    arrived.acquire();
    EXPECT_EQ(pictures.get(document, {.page = 2})->error().message, "Không tìm thấy trang 3");
}

}  // namespace
}  // namespace lumora::command
