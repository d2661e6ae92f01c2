#include "automation/command_line/paths.h"

#include <unistd.h>

#include <cerrno>

namespace lumora::cli {

Result<std::filesystem::path> resolve_input(const std::filesystem::path& input) {
    std::error_code error;
    auto resolved = std::filesystem::canonical(input, error);
    if (!error && access(resolved.c_str(), R_OK) != 0)
        error = std::error_code(errno, std::generic_category());
    if (!error) return resolved;
    if (error == std::errc::no_such_file_or_directory)
        return fail("File đầu vào không tồn tại: " + input.string());
    return fail("Không thể đọc " + input.string(), system_error(error.value()));
}

Result<> check_apart(const std::filesystem::path& out, const std::filesystem::path& input) {
    std::error_code ignored;
    if (!std::filesystem::equivalent(out, input, ignored)) return {};
    return fail("Tệp xuất ra trùng với tệp đầu vào: " + out.string());
}

Result<> create_folder(const std::filesystem::path& folder) {
    if (folder.empty()) return {};
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error) return fail("Không thể tạo thư mục " + folder.string(), system_error(error.value()));
    return {};
}

}  // namespace lumora::cli
