#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>

#include "base/image.h"
#include "store/records.h"

namespace lumora::preprocess {

// The picture of a recognised page on which its lines and tables lie, out of a project's
// folder of pages: the page as it came, turned and straightened as it was recognised, with
// seals and colours still there; when that does not fit, the processed picture. `number` is the
// page's in its file names. None when neither can be read.
[[nodiscard]] std::optional<RgbImage> load_page_image_checked(const Page& page,
                                                              const std::filesystem::path& pages_folder,
                                                              std::uint64_t number);

}  // namespace lumora::preprocess
