#include "gui/state/signature_studio.h"

#include "gui/state/editor_fixture.h"
#include "pdf_ops/signatures/signature_image.h"

namespace lumora::gui {
namespace {

class Studio : public EditorTest {
  protected:
    Studio() {
        setenv("APPDATA", (folder_ / "home").c_str(), 1);
        open(write_scan("a.png", {}));
    }
    ~Studio() override { unsetenv("APPDATA"); }

    // Paper with a black bar.
    std::filesystem::path write_signature() {
        auto paper = RgbImage::create(340, 140, 250).value();
        for (std::uint32_t y = 20; y < 120; ++y) std::fill_n(&paper.row(y)[60], 840, std::uint8_t{10});
        const auto path = folder_ / "ky.png";
        std::ofstream(path, std::ios::binary) << encode_png(paper).value();
        return path;
    }
    [[nodiscard]] const std::vector<SignaturePlacement>& placed() {
        return editor_->documents.tab()->pages()[0]->signatures;
    }

    PageOverlays overlays_{editor_->documents, editor_->display};
};

TEST_F(Studio, ASignatureKeepsItsShapeAndIsThereNextTime) {
    SignatureStudio studio(overlays_, editor_->services, editor_->documents);
    EXPECT_FALSE(studio.insert_drawn_signature());
    EXPECT_EQ(studio.error(), "Vui lòng vẽ chữ ký vào khung trước khi chèn.");

    studio.load_signature_image_file(write_signature());
    finish_background();
    ASSERT_TRUE(studio.ink()) << studio.error();
    studio.label = "  ";
    ASSERT_TRUE(studio.insert_signature_image());
    ASSERT_EQ(placed().size(), 1u);
    EXPECT_EQ(placed()[0].label, "Chữ ký ảnh");
    const NormRect rect = placed()[0].rect;
    const float shape =
        static_cast<float>(studio.ink()->width()) / static_cast<float>(studio.ink()->height());
    EXPECT_NEAR((rect.x1 - rect.x0) / (rect.y1 - rect.y0) * overlays_.page_aspect, shape, 0.01f);
    EXPECT_EQ(overlays_.selected()->kind, OverlayKind::Signature);

    SignatureStudio next(overlays_, editor_->services, editor_->documents);
    ASSERT_EQ(next.saved().size(), 1u);
    EXPECT_TRUE(next.insert_saved_signature(0));
    EXPECT_EQ(placed().size(), 2u);
    EXPECT_EQ(placed()[1].payload, placed()[0].payload);
    EXPECT_TRUE(next.delete_saved_signature(0));
    EXPECT_TRUE(SignatureStudio(overlays_, editor_->services, editor_->documents).saved().empty());
}

TEST_F(Studio, APictureThatCannotBeReadIsNamed) {
    SignatureStudio studio(overlays_, editor_->services, editor_->documents);
    std::ofstream(folder_ / "broken.png") << "no picture";
    studio.load_signature_image_file(folder_ / "broken.png");
    finish_background();
    EXPECT_FALSE(studio.ink());
    EXPECT_TRUE(studio.error().starts_with("Không mở được ảnh: "));
    EXPECT_FALSE(studio.paste_signature_from_clipboard([] { return fail("Trống"); }));
    EXPECT_TRUE(notices_.back().starts_with("Clipboard không có ảnh chữ ký: "));
}

}  // namespace
}  // namespace lumora::gui
