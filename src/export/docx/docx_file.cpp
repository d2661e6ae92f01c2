#include "export/docx/docx_file.h"

#include <fmt/format.h>

#include "base/file_write.h"
#include "export/docx/format/package.h"
#include "platform/files.h"
#include "preprocess/stored_page_image.h"

namespace lumora::docx {

namespace fs = std::filesystem;

Result<> write_docx_file(std::span<const Page> pages, std::span<const PageGeometry> geometry,
                         const PageImages& images, const fs::path& path) {
    const Document document = TRY(build_docx_document(pages, geometry, images));
    const fs::path folder = path.parent_path().empty() ? "." : path.parent_path();
    TRY(reject_redirected_path(path));  // the folder may well be a link
    const SaveMessages messages{"Không thể tạo file trong " + folder.string(),
                                "Không thể lưu file DOCX: " + path.string()};
    return write_file_atomic(
        path,
        [&](const fs::path& temporary) -> Result<> {
            if (auto written = write_package(document, temporary); !written)
                return fail("Không thể ghi nội dung file DOCX: " + path.string(), written.error());
            return {};
        },
        Durability::Synced, &messages);
}

PageImages stored_page_images(std::span<const Page> pages, std::span<const StoredPicture> places) {
    PageImages images;
    images.stored = [=](std::size_t position) {
        const auto& [folder, number] = places[position];
        return preprocess::load_page_image_checked(pages[position], folder, number);
    };
    images.has_stored = [=](std::size_t position) {
        std::error_code ignored;
        const auto exists = [&](const char* ending) {
            const auto& [folder, number] = places[position];
            return fs::exists(folder / fmt::format("{:04}{}", number, ending), ignored);
        };
        return exists(".png") || exists(".processed.png");
    };
    return images;
}

}  // namespace lumora::docx
