#include "platform/output_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

#include "base/file_write.h"
#include "platform/files.h"

namespace lumora {

Result<> write_file_via_tmp(std::string_view bytes, const std::filesystem::path& target) {
    return write_file_via_tmp([&](const WritePiece& write) { return write(bytes); }, target);
}

Result<> write_file_via_tmp(const std::function<Result<>(const WritePiece&)>& produce,
                            const std::filesystem::path& target) {
    TRY(reject_redirected_path(target));
    if (target.has_parent_path()) {
        std::error_code error;
        std::filesystem::create_directories(target.parent_path(), error);
        if (error) return std::unexpected(system_error(error.value()));
    }
    const std::string failure = "Không thể lưu tệp PDF đích " + target.string();
    const SaveMessages messages{failure, failure};
    const auto fill = [&](const std::filesystem::path& temporary) -> Result<> {
        const File file(open(temporary.c_str(), O_WRONLY | O_CLOEXEC));
        if (!file) return fail(failure, system_error(errno));
        return produce([&](std::string_view bytes) -> Result<> {
            while (!bytes.empty()) {
                const ssize_t count = write(file.descriptor(), bytes.data(), bytes.size());
                if (count < 0 && errno == EINTR) continue;
                if (count < 0) return fail(failure, system_error(errno));
                bytes.remove_prefix(static_cast<std::size_t>(count));
            }
            return {};
        });
    };
    return write_file_atomic(target, fill, Durability::Synced, &messages);
}

}  // namespace lumora
