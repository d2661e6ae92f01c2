#include "platform/helper_pipes.h"

#include <unistd.h>

#include <cerrno>

namespace lumora {

Result<bool> read_input(std::span<std::uint8_t> bytes) {
    bool began = false;
    while (!bytes.empty()) {
        const ssize_t count = read(STDIN_FILENO, bytes.data(), bytes.size());
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return std::unexpected(system_error(errno));
        if (count == 0) return began ? Result<bool>(fail("Dữ liệu kết thúc đột ngột")) : false;
        began = true;
        bytes = bytes.subspan(static_cast<std::size_t>(count));
    }
    return true;
}

Result<> write_output(std::span<const std::uint8_t> bytes) {
    while (!bytes.empty()) {
        const ssize_t count = write(STDOUT_FILENO, bytes.data(), bytes.size());
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return std::unexpected(system_error(errno));
        bytes = bytes.subspan(static_cast<std::size_t>(count));
    }
    return {};
}

}  // namespace lumora
