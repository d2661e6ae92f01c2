#pragma once

#include <cstddef>
#include <functional>

#include "base/result.h"

namespace lumora {

// Hears before each page how many are done. An error ends the work, as when the user cancelled it.
using ExportProgress = std::function<Result<>(std::size_t done)>;

}  // namespace lumora
