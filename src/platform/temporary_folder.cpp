#include "platform/temporary_folder.h"

#include <cerrno>
#include <cstdlib>

namespace lumora {

Result<TemporaryFolder> TemporaryFolder::create(const std::filesystem::path& parent,
                                                const std::string& prefix) {
    std::string name = (parent / (prefix + "XXXXXX")).string();
    if (!mkdtemp(name.data())) return std::unexpected(system_error(errno));
    return TemporaryFolder(name);
}

TemporaryFolder::~TemporaryFolder() {
    std::error_code ignored;
    if (!path_.empty()) std::filesystem::remove_all(path_, ignored);
}

}  // namespace lumora
