#include "gui/parts/page_pictures.h"

#include <QTest>

#include "gui/state/editor_fixture.h"

namespace lumora::gui {
namespace {

TEST_F(EditorTest, PagePicturesComeInTheBackgroundAndThumbnailsAgainAfterAChange) {
    open(write_scan("a.png", {{"một dòng", 0.5f}}));
    PagePictures pictures(*context_);
    const PageLook look = page_look(*editor_, 0, false).value();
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

}  // namespace
}  // namespace lumora::gui
