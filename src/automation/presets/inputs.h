#pragma once

#include <filesystem>
#include <span>
#include <string_view>
#include <vector>

// Which files a run over many takes.
namespace lumora::automation {

// PDF and the usual pictures, told by the extension.
[[nodiscard]] bool is_supported_input_file(const std::filesystem::path& path);

// Patterns with "*" and "?", separated by ";" or ",": "HD_*.pdf; *.png". Letter case does not
// count. An empty filter and "*" let every name pass.
[[nodiscard]] bool match_input_filter(std::string_view filter, std::string_view file_name);

// The supported files among `inputs` and below its folders at any depth whose names pass the
// filter; each once, in natural order (page2 before page10). What cannot be read is left out.
[[nodiscard]] std::vector<std::filesystem::path> collect_input_files(
    std::span<const std::filesystem::path> inputs, std::string_view filter);

// The supported files among `paths` and directly in its folders, in natural order: what a user means who
// drops a folder.
[[nodiscard]] std::vector<std::filesystem::path> expand_input_paths(
    std::span<const std::filesystem::path> paths);

}  // namespace lumora::automation
