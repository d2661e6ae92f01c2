#pragma once

#include <functional>
#include <string_view>

#include "platform/files.h"

namespace lumora {

// Hands the rest of a file to `take`, piece by piece. Fails when it has grown beyond `limit`.
[[nodiscard]] Result<> read_blocks(const File& file, std::uint64_t limit,
                                   const std::function<void(std::string_view)>& take);

}  // namespace lumora
