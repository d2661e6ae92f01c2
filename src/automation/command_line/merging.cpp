#include "automation/command_line/merging.h"

#include <algorithm>
#include <string_view>

#include "automation/command_line/console.h"
#include "automation/command_line/input_files.h"
#include "automation/command_line/paths.h"
#include "automation/presets/inputs.h"
#include "platform/own_results.h"

namespace lumora::cli {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view merge_origin = "pdf merge";

// A shell puts "page10" before "page2" where it expands a pattern.
void warn_of_pattern_order(const std::vector<fs::path>& inputs) {
    std::vector<fs::path> natural = inputs;
    automation::sort_input_files(natural);
    if (std::ranges::is_sorted(inputs) && inputs != natural && inputs.size() == natural.size())
        print_error(
            "      ! Đã ghép theo thứ tự đã nhập, \"{}\" trước \"{}\". Ghép cả thư mục để xếp theo số.",
            std::ranges::mismatch(inputs, natural).in1->string(),
            std::ranges::mismatch(inputs, natural).in2->string());
}

}  // namespace

Result<std::vector<fs::path>> find_files_to_merge(const PdfMerge& command) {
    TRY(check_pdf_output(command.out));
    std::error_code ignored;
    const auto is_output = [&](const fs::path& file) { return fs::equivalent(file, command.out, ignored); };
    std::vector<fs::path> files = expand_cli_inputs(
        command.inputs, command.filter,
        [&](const fs::path& file) { return is_output(file) && is_made_from(file, merge_origin); });
    if (std::ranges::any_of(files, is_output))
        return fail("Tệp xuất ra trùng với tệp đầu vào: " + command.out.string());
    if (files.empty()) return fail("Không có file PDF hoặc ảnh hợp lệ nào để ghép.");
    for (fs::path& file : files) {
        TRY(check_cli_input(file));
        if (fs::is_symlink(fs::symlink_status(file, ignored))) file = TRY(resolve_input(file));
    }
    return files;
}

void finish_merging(const PdfMerge& command, const pdf_ops::WrittenPdf& written) {
    note_origin(command.out, merge_origin);
    warn_of_pattern_order(command.inputs);
    print_notes(written.notes);
    print_line("Đã ghép {} trang PDF -> {}", written.pages, command.out.string());
}

}  // namespace lumora::cli
