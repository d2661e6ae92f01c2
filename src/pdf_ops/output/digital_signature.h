#pragma once

#include <filesystem>

namespace lumora::pdf_ops {

// Whether a PDF is signed digitally. Such a signature holds for its own file alone, and is in none that is
// written from its pages. False when the file can't be read.
[[nodiscard]] bool has_digital_signature(const std::filesystem::path& pdf);

}  // namespace lumora::pdf_ops
