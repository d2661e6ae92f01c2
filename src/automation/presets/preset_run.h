#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// What a preset makes of one file of a run, and how the results are called.
namespace lumora::automation {

// How far a step is with the pages of a file. Comes from any thread.
using PageProgress = std::function<void(std::string_view step, std::size_t done, std::size_t total)>;

struct PresetRunOptions {
    std::filesystem::path output_dir;
    std::string output_name_template;  // see build_output_file_name()
    PageProgress progress = {};
};

struct PresetFileOutcome {
    std::filesystem::path input;
    std::string digest;                          // of the content that was worked on
    std::vector<std::filesystem::path> outputs;  // in the order written, also those before a failure
    std::vector<std::string> notes;              // pages that a step could not handle
    std::optional<std::string> error;
    bool cancelled = false;  // the user stopped it: no fault of the file
};

// "{name}_sach.pdf" and "scan01" give "scan01_sach.pdf". Without "{name}" the template is put behind
// the base name. An extension that the template lacks is added: dots in the base name are none.
[[nodiscard]] std::string build_output_file_name(std::string_view name_template, std::string_view base_name,
                                                 std::string_view extension);

// The names that the results of each input begin with: its own without the extension, with "_2",
// "_3" and so on where two inputs are called the same.
[[nodiscard]] std::vector<std::string> settle_base_names(std::span<const std::filesystem::path> inputs);
[[nodiscard]] std::string base_name_of(const std::filesystem::path& input);

// A line of text as part of a file name, cut to `most` characters; may be empty.
[[nodiscard]] std::string sanitize_ocr_title(std::string_view text, std::size_t most = 40);

}  // namespace lumora::automation
