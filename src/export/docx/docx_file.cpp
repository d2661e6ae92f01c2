/*
 * Turns recognised pages into a document and writes its package to the temporary path that
 * write_file_atomic hands out. Pictures are read late: PageImages gets two callbacks over one
 * shared list of places and page geometry, and an image is loaded only when its callback asks for
 * it.
 */
#include "export/docx/docx_file.h"

#include <memory>

#include "base/file_write.h"
#include "export/docx/format/package.h"
#include "platform/files.h"

namespace lumora::docx {

namespace fs = std::filesystem;

Result<> write_docx_file(std::vector<Page> pages, std::span<const document::PageGeometry> geometry,
                         const PageImages& images, const fs::path& path, const ExportProgress& progress) {
    // Taken before the pages are moved away, because the last progress call still needs it.
    const std::size_t count = pages.size();
    const Document document = TRY(build_docx_document(std::move(pages), geometry, images, progress));
    // A bare file name has an empty parent, which would leave the message without a folder.
    const fs::path folder = path.parent_path().empty() ? "." : path.parent_path();
    TRY(reject_redirected_path(path));  // the folder may well be a link
    const SaveMessages messages{"Không thể tạo file trong " + folder.string(),
                                "Không thể lưu file DOCX: " + path.string()};
    return write_file_atomic(
        path,
        [&](const fs::path& temporary) -> Result<> {
            if (auto written = write_package(document, temporary); !written)
                return fail("Không thể ghi nội dung file DOCX: " + path.string(), written.error());
            return progress ? progress(count) : Result<>();
        },
        Durability::Synced, &messages);
}

PageImages stored_page_images(std::span<const Page> pages, std::vector<preprocess::StoredPageImage> places) {
    struct Picture {
        preprocess::StoredPageImage place;
        Page page;  // its geometry alone
    };
    // Both callbacks share the list, so it lives as long as either of them or a copy.
    auto pictures = std::make_shared<std::vector<Picture>>();
    for (std::size_t i = 0; i < places.size(); ++i) {
        // Pairs pages[i] with places[i] by position, so both must come in the same order.
        Page geometry{.index = pages[i].index, .width = pages[i].width, .height = pages[i].height};
        geometry.photographed_sheet = pages[i].photographed_sheet;
        geometry.orientation = pages[i].orientation;
        geometry.auto_skew_angle = pages[i].auto_skew_angle;
        geometry.user_skew_angle = pages[i].user_skew_angle;
        pictures->push_back({std::move(places[i]), std::move(geometry)});
    }
    PageImages images;
    images.stored = [pictures](std::size_t position) {
        const auto& [place, page] = (*pictures)[position];
        auto image = place.load_with_colours(page);
        // A picture that fails to load reaches the caller as an empty optional, without the error.
        return image ? std::optional(*std::move(image)) : std::nullopt;
    };
    images.has_stored = [pictures](std::size_t position) { return (*pictures)[position].place.exists(); };
    return images;
}

}  // namespace lumora::docx
