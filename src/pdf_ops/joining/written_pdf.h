#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "platform/output_file.h"

namespace lumora::pdf_ops {

inline constexpr std::size_t max_output_pages = 5000;

// An error when there are none or too many.
[[nodiscard]] Result<> check_page_count(std::size_t pages);

// Takes the next bytes of a finished file.
using WriteOutput = std::function<void(std::string_view)>;

struct WrittenPdf {
    std::size_t pages = 0;
    // What the sources had and the new file has not, in words for the user.
    std::vector<std::string> notes;
};

// Writes the file whole or not at all.
[[nodiscard]] Result<WrittenPdf> save_pdf(const std::function<Result<WrittenPdf>(const WritePiece&)>& produce,
                                          const std::filesystem::path& target);

}  // namespace lumora::pdf_ops
