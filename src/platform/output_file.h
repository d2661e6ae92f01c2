#pragma once

#include <filesystem>
#include <functional>
#include <string_view>

#include "base/result.h"

namespace lumora {

// Saves a finished document where the user wants it, whole or not at all (see write_file_atomic).
// Makes missing folders. A target that is a link is refused: what it points to was not chosen.
[[nodiscard]] Result<> write_file_via_tmp(std::string_view bytes, const std::filesystem::path& target);

// Takes the next bytes of a file.
using WritePiece = std::function<Result<>(std::string_view)>;

// The same for a file that comes in pieces. The error of `produce` comes back unchanged.
[[nodiscard]] Result<> write_file_via_tmp(const std::function<Result<>(const WritePiece&)>& produce,
                                          const std::filesystem::path& target);

}  // namespace lumora
