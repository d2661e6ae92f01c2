#pragma once

#include <cstddef>

namespace lumora {

// Fetches memory that pictures will soon take, and touches it, which takes longer than many a pass over them.
void fetch_pixel_bytes_ahead(std::size_t size);

}  // namespace lumora
