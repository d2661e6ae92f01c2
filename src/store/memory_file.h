#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace lumora {

// A file in memory that libraries read as if it were a stream.
struct MemoryFile {
    std::string_view bytes;
    std::uint64_t position = 0;

    std::size_t read(void* to, std::size_t size) {
        if (position >= bytes.size()) return 0;
        size = std::min<std::size_t>(size, bytes.size() - position);
        std::memcpy(to, bytes.data() + position, size);
        position += size;
        return size;
    }
};

}  // namespace lumora
