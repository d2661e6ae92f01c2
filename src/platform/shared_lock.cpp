#include "platform/shared_lock.h"

#include <fcntl.h>
#include <sys/file.h>

#include <cerrno>
#include <chrono>
#include <thread>

namespace lumora {
namespace {

Result<File> hold(const std::filesystem::path& path, int how, int tries) {
    File file(open(path.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0666));
    if (!file) return std::unexpected(system_error(errno));
    while (flock(file.descriptor(), how | LOCK_NB) != 0) {
        if (errno != EWOULDBLOCK || --tries == 0) return std::unexpected(system_error(errno));
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return file;
}

}  // namespace

Result<File> hold_together(const std::filesystem::path& path) {
    return hold(path, LOCK_SH, 100);
}

Result<File> hold_alone(const std::filesystem::path& path) {
    return hold(path, LOCK_EX, 1);
}

}  // namespace lumora
