// Joins files or takes pages out of one, for pdf_tools.py to measure.
//   write_pdf OUT FIRST COUNT FILE...    COUNT 0: all pages
#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>

#include "pdf_ops/output/output_pdf.h"
#include "pdf_ops/output/writer_process.h"
#include "render/pdf_worker.h"
#include "store/image_file.h"

int main(int argc, char** argv) {
    using namespace lumora;
    serve_as_pdf_worker(argc, argv);
    pdf_ops::serve_as_pdf_writer(argc, argv);
    if (argc < 5) return 2;
    std::vector<PageSlot> slots;
    for (int i = 4; i < argc; ++i) {
        const std::filesystem::path path = argv[i];
        const bool pdf = path.extension() == ".pdf";
        const auto pages = pdf ? isolated_pdf_reader().count_pdf_pages(path) : Result<std::uint32_t>(1);
        const PageDocument document = pdf ? new_pdf_document(1, path, pages.value_or(0))
                                          : new_image_document(1, path, count_image_pages(path));
        slots.insert(slots.end(), document.slots.begin(), document.slots.end());
    }
    const auto first = std::min<std::size_t>(std::strtoul(argv[2], nullptr, 10), slots.size());
    const std::size_t count = std::strtoul(argv[3], nullptr, 10);
    slots.erase(slots.begin(), slots.begin() + static_cast<std::ptrdiff_t>(first));
    if (count > 0 && count < slots.size()) slots.resize(count);
    const auto written = pdf_ops::save_pages_as_pdf(slots, argv[1]);
    if (!written) fmt::print(stderr, "{}\n", written.error().with_causes());
    return written ? 0 : 1;
}
