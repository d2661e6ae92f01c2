#include "platform/staged_files.h"

#include <fcntl.h>
#include <stdio.h>
#include <unistd.h>

#include <cerrno>

namespace lumora {

Result<> move_without_replacing(const std::filesystem::path& from, const std::filesystem::path& to) {
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return {};
    // Some file systems don't know that kind of renaming.
    const bool unknown = errno == EINVAL || errno == ENOSYS;
    if (unknown && link(from.c_str(), to.c_str()) == 0) {
        unlink(from.c_str());
        return {};
    }
    return std::unexpected(system_error(errno));
}

Result<StagedFiles> StagedFiles::create(const std::filesystem::path& folder, const std::string& prefix) {
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error) return std::unexpected(system_error(error.value()));
    return StagedFiles(folder, TRY(TemporaryFolder::create(folder, prefix)));
}

std::filesystem::path StagedFiles::add(const std::string& name) {
    names_.push_back(name);
    return staging_.path() / name;
}

Result<> StagedFiles::publish() {
    for (std::size_t i = 0; i < names_.size(); ++i) {
        const std::filesystem::path target = folder_ / names_[i];
        const auto moved = move_without_replacing(staging_.path() / names_[i], target);
        if (moved) continue;
        std::error_code ignored;
        while (i > 0) std::filesystem::remove(folder_ / names_[--i], ignored);
        return fail("Không thể lưu file " + target.string(), moved.error());
    }
    names_.clear();
    return {};
}

}  // namespace lumora
