// compress_pdf IN OUT [MAX_BYTES]    for pdf_compression.py to measure
#include <fmt/format.h>

#include <cstdlib>

#include "base/file_write.h"
#include "pdf_ops/compress/confined_compression.h"
#include "platform/files.h"

int main(int argc, char** argv) {
    using namespace lumora;
    pdf_ops::serve_as_pdf_compressor(argc, argv);
    if (argc < 3) return 2;
    const std::atomic<bool> never = false;
    const auto result = [&]() -> Result<> {
        const std::string pdf = TRY(
            read_file(TRY(open_regular_file_limited(argv[1], max_image_file_bytes)), max_image_file_bytes));
        const pdf_ops::ImageRecompression settings{.max_bytes =
                                                       argc > 3 ? std::strtoull(argv[3], nullptr, 10) : 0};
        const std::string small = TRY(pdf_ops::shrink_pdf_confined(pdf, settings, never, {}));
        return write_file_atomic(argv[2], small, Durability::Cached);
    }();
    if (!result) fmt::print(stderr, "{}\n", result.error().with_causes());
    return result ? 0 : 1;
}
