#include "pdf_ops/output/digital_signature.h"

#include <algorithm>
#include <fstream>
#include <string>
#include <string_view>

namespace lumora::pdf_ops {

// Each signature names the bytes that it covers, and is never packed: it would have to cover itself.
bool has_digital_signature(const std::filesystem::path& pdf) {
    constexpr std::string_view mark = "/ByteRange";
    constexpr std::size_t piece = 1 << 20;
    std::ifstream file(pdf, std::ios::binary);
    std::string bytes;
    while (file) {
        const std::size_t kept =
            std::min(bytes.size(), mark.size() - 1);  // the mark may lie across two pieces
        bytes.erase(0, bytes.size() - kept);
        bytes.resize(kept + piece);
        file.read(bytes.data() + kept, piece);
        bytes.resize(kept + static_cast<std::size_t>(file.gcount()));
        if (bytes.find(mark) != std::string::npos) return true;
    }
    return false;
}

}  // namespace lumora::pdf_ops
