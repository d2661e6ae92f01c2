#pragma once

#include <cstdint>
#include <filesystem>
#include <string_view>

#include "base/image.h"
#include "base/result.h"
#include "preprocess/flat_sheet.h"
#include "store/project_store.h"
#include "store/records.h"

namespace lumora::preprocess {

// The pictures that a project keeps of a page: as it came, and turned, straightened and cleaned. The lines
// and tables of its record lie on the second one. Whoever needs a stored picture says here which would do.
class StoredPageImage {
  public:
    StoredPageImage() = default;  // none

    // Out of a project's folder of pages; `number` is the page's in its file names.
    StoredPageImage(const std::filesystem::path& pages_folder, std::uint64_t number);
    [[nodiscard]] static Result<StoredPageImage> find(const ProjectStore& store, std::string_view project_id,
                                                      std::uint64_t number);

    [[nodiscard]] const std::filesystem::path& path(PageImageKind kind) const {
        return kind == PageImageKind::Raw ? raw_ : processed_;
    }
    [[nodiscard]] bool exists() const;  // one of them
    [[nodiscard]] Result<RgbImage> load(PageImageKind kind) const;

    [[nodiscard]] float dpi() const;           // of a page out of a PDF; 0: unknown
    [[nodiscard]] ImageSize raw_size() const;  // 0 by 0: there is none

    // What `page` was recognised on, with seals and colours still there: the page as it came, turned and
    // straightened as it was then; when that does not fit, the processed picture.
    [[nodiscard]] Result<RgbImage> load_with_colours(const Page& page) const;

    // The same without them, to read parts of it again: the processed picture, or else the page as it came,
    // prepared as it was then.
    [[nodiscard]] Result<RgbImage> load_cleaned(const Page& page, const DocumentOptions& options) const;

  private:
    std::filesystem::path raw_, processed_;
};

}  // namespace lumora::preprocess
