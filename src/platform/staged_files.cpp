#include "platform/staged_files.h"

#include <fcntl.h>
#include <stdio.h>
#include <unistd.h>

#include <cerrno>

namespace lumora {
namespace {

// Fails when the new name is taken, by whomever.
Result<> move_without_replacing(const std::filesystem::path& from, const std::filesystem::path& to) {
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return {};
    if (errno != EINVAL && errno != ENOSYS) return std::unexpected(system_error(errno));
    // Some file systems don't know that kind of renaming. There an empty file of our own takes the name
    // first.
    const File name(open(to.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (name && rename(from.c_str(), to.c_str()) == 0) return {};
    const int error = errno;
    if (name) unlink(to.c_str());
    return std::unexpected(system_error(error));
}

}  // namespace

Result<> move_together(const std::vector<FileMove>& moves,
                       const std::function<bool(const std::filesystem::path&)>& may_replace) {
    std::error_code error;
    for (std::size_t i = 0; i < moves.size(); ++i) {
        const auto& [from, to] = moves[i];
        const auto moved = move_without_replacing(from, to);
        if (moved) continue;
        if (may_replace && may_replace(to)) {
            std::filesystem::permissions(from, std::filesystem::status(to, error).permissions(), error);
            std::filesystem::rename(from, to, error);
            if (!error) continue;
        }
        while (i-- > 0) std::filesystem::rename(moves[i].to, moves[i].from, error);
        return fail("Không thể lưu file " + to.string(), moved.error());
    }
    return {};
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
    std::vector<FileMove> moves;
    for (const std::string& name : names_) moves.push_back({staging_.path() / name, folder_ / name});
    TRY(move_together(moves));
    names_.clear();
    return {};
}

}  // namespace lumora
