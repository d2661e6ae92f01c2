#pragma once

#include <cstddef>
#include <filesystem>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// How files are called that the PDF tools write beside a document.
namespace lumora::pdf_ops {

// A text as part of a file name that every system accepts; "document" when nothing is left of it.
[[nodiscard]] std::string sanitize_output_stem(std::string_view text);

// The folder for the parts of a document that is cut by hand: "{stem} file cut".
[[nodiscard]] std::filesystem::path format_split_folder_name(const std::filesystem::path& folder,
                                                             std::string_view stem);

// "{stem} (1).pdf" for index 0.
[[nodiscard]] std::string format_split_part_name(std::string_view stem, std::size_t index);

// A free name beside the source for its edited copy. Without a source (an empty path) a bare name.
// `ending` tells what was done.
[[nodiscard]] std::filesystem::path build_default_save_name(const std::filesystem::path& source,
                                                            std::string_view ending = "_sua");

// The names that a user gave to the parts of a document, checked, with ".pdf". `existing`: what lies
// in `folder` already, in lower case. An empty folder: not known yet.
[[nodiscard]] Result<std::vector<std::string>> validate_split_rows(std::span<const std::string> rows,
                                                                   const std::set<std::string>& existing,
                                                                   const std::filesystem::path& folder = {});

}  // namespace lumora::pdf_ops
