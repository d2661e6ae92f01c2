#pragma once

#include <filesystem>
#include <functional>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace lumora::cli {

// The files named, and the PDFs and pictures that lie directly in the folders named, in the order of the
// names; those of a folder in natural order. Each once. Whatever else was named stays in the list: opening it
// says what is wrong, and nobody believes that it came along. `is_own`: results that an earlier run left in
// such a folder.
[[nodiscard]] std::vector<std::filesystem::path> expand_cli_inputs(
    const std::vector<std::filesystem::path>& inputs, std::string_view filter,
    const std::function<bool(const std::filesystem::path&)>& is_own);

// Says what is wrong with a file that can't be opened.
[[nodiscard]] Result<> check_cli_input(const std::filesystem::path& input);

// A result that is to be a PDF. Who forgets to name it would lose the picture that is named in its place.
[[nodiscard]] Result<> check_pdf_output(const std::filesystem::path& out);

}  // namespace lumora::cli
