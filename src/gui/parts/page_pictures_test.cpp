#include "gui/parts/page_pictures.h"

#include <QTest>
#include <QThreadPool>
#include <atomic>

#include "gui/state/editor_fixture.h"
#include "render/test_pdf.h"

namespace lumora::gui {
namespace {

TEST_F(EditorTest, PagePicturesComeInTheBackgroundAndThumbnailsAgainAfterAChange) {
    open(write_scan("a.png", {{"một dòng", 0.5f}}));
    PagePictures pictures(*context_);
    const PageLook look = page_look(editor_->documents, 0, false).value();
    std::shared_ptr<const PagePicture> page;
    pictures.load(look, [&](auto picture) { page = picture; });
    EXPECT_FALSE(page);
    ASSERT_TRUE(QTest::qWaitFor([&] { return page != nullptr; }));
    ASSERT_FALSE(page->levels.empty());
    EXPECT_EQ(page->size(), page->page_size);

    int arrived = 0;
    pictures.on_thumbnail = [&] { ++arrived; };
    EXPECT_TRUE(pictures.thumbnail(look, PageStatus::Pending).isNull());
    ASSERT_TRUE(QTest::qWaitFor([&] { return arrived == 1; }));
    EXPECT_FALSE(pictures.thumbnail(look, PageStatus::Pending).isNull());
    EXPECT_FALSE(pictures.thumbnail(look, PageStatus::Done).isNull())
        << "the old one until the new one is there";
    EXPECT_TRUE(QTest::qWaitFor([&] { return arrived == 2; }));
}

// Plans are drawn smaller than asked for; a page number must not look larger there than it is saved.
TEST_F(EditorTest, PagePicturesTellHowLargeTheirPixelsAre) {
    const TestPdfFile plan(make_test_pdf({{"", "/MediaBox [0 0 2384 3370]"}}));
    open(plan.path);
    PagePictures pictures(*context_);
    std::shared_ptr<const PagePicture> page;
    pictures.load(page_look(editor_->documents, 0, false).value(), [&](auto picture) { page = picture; });
    ASSERT_TRUE(QTest::qWaitFor([&] { return page != nullptr; }));
    EXPECT_NEAR(page->points * static_cast<float>(page->page_size.width()), 2384, 1);
}

// The toolkit paints large areas of the window with the help of these threads and waits for them.
TEST_F(EditorTest, PagePicturesNeverUseTheThreadsThatPaintTheWindow) {
    const auto file = folder_ / "large.png";
    std::ofstream(file, std::ios::binary) << encode_png(*RgbImage::create(2001, 1501, 200)).value();
    open(file);
    QThreadPool& painting = *QThreadPool::globalInstance();
    std::atomic<bool> busy = true;
    for (int i = 0; i < painting.maxThreadCount(); ++i)
        painting.start([&] {
            while (busy) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        });
    PagePictures pictures(*context_);
    std::shared_ptr<const PagePicture> page;
    pictures.load(page_look(editor_->documents, 0, false).value(), [&](auto picture) { page = picture; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return page != nullptr; }));
    busy = false;
    painting.waitForDone();
    ASSERT_TRUE(page);
    ASSERT_EQ(page->levels.size(), 4U);
    EXPECT_EQ(page->levels[1].size(), QSize(1001, 751));
    for (const QImage& level : page->levels)
        for (const QPoint corner : {QPoint(0, 0), QPoint(level.width() - 1, level.height() - 1)})
            EXPECT_EQ(level.pixel(corner), qRgb(200, 200, 200));
}

}  // namespace
}  // namespace lumora::gui
