#pragma once

#include <filesystem>

#include "base/text.h"

namespace lumora {

// Whether the file name ends in ".pdf", in any case; the name ".pdf" alone does not count.
[[nodiscard]] inline bool is_pdf_source(const std::filesystem::path& path) {
    return to_ascii_lower(path.extension().native()) == ".pdf";
}

}  // namespace lumora
