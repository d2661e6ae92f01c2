// The PDF tools without the rest of the program, for pdf_output.py to measure:
//   pdf_output pages OUT FIRST COUNT FILE...    joins files and takes pages out; COUNT 0: all from FIRST
//   pdf_output shrink OUT MAX_BYTES FILE
#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "base/file_write.h"
#include "pdf_ops/compress/confined_compression.h"
#include "pdf_ops/helper_roles.h"
#include "pdf_ops/output/output_pdf.h"
#include "platform/files.h"
#include "store/image_file.h"

namespace {

using namespace lumora;

Result<> write_pages(const char* out, std::size_t first, std::size_t count, char** files) {
    std::vector<PageSlot> slots;
    for (; *files; ++files) {
        const std::filesystem::path path = *files;
        const PageDocument document =
            path.extension() == ".pdf"
                ? new_pdf_document(1, path, TRY(isolated_pdf_reader().count_pdf_pages(path)))
                : new_image_document(1, path, count_image_pages(path));
        slots.insert(slots.end(), document.slots.begin(), document.slots.end());
    }
    slots.erase(slots.begin(), slots.begin() + static_cast<std::ptrdiff_t>(std::min(first, slots.size())));
    if (count > 0 && count < slots.size()) slots.resize(count);
    TRY(pdf_ops::export_pdf_to_file(slots, {}, out));
    return {};
}

Result<> shrink(const char* out, std::uint64_t max_bytes, const char* file) {
    const std::atomic<bool> never = false;
    const std::string pdf =
        TRY(read_file(TRY(open_regular_file_limited(file, max_image_file_bytes)), max_image_file_bytes));
    return write_file_atomic(out, TRY(pdf_ops::shrink_pdf_confined(pdf, {.max_bytes = max_bytes}, never, {})),
                             Durability::Cached);
}

}  // namespace

int main(int argc, char** argv) {
    pdf_ops::serve_as_pdf_helper(argc, argv);
    const std::string_view task = argc > 4 ? argv[1] : "";
    const auto number = [&](int i) { return std::strtoull(argv[i], nullptr, 10); };
    if (task != "pages" && task != "shrink") return 2;
    const Result<> result = task == "pages" ? write_pages(argv[2], number(3), number(4), argv + 5)
                                            : shrink(argv[2], number(3), argv[4]);
    if (!result) fmt::print(stderr, "{}\n", result.error().with_causes());
    return result ? 0 : 1;
}
