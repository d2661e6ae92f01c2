#include "pdf_ops/output/measured_pages.h"

#include <sstream>

#include "pdf_ops/output/writer_process.h"

namespace lumora::pdf_ops {
namespace {

// One number for each slot.
Result<std::vector<float>> measure(std::vector<PageSlot> slots, PageMeasure measure, const Task& task) {
    const std::size_t count = slots.size();
    std::istringstream numbers(TRY(assemble_pdf_apart(
        {.slots = std::move(slots), .decorations = {}, .burnt = {}, .measure = measure}, task)));
    std::vector<float> result(count);
    for (float& number : result)
        if (!(numbers >> number)) return fail("Không đọc được kích thước trang PDF");
    return result;
}

}  // namespace

Result<float> read_scan_dpi(const PageSource& source, const Task& task) {
    return TRY(measure({{.source = source}}, PageMeasure::PictureDpi, task)).front();
}

Result<std::vector<float>> read_page_units(const std::filesystem::path& pdf,
                                           std::span<const std::uint64_t> pages) {
    std::vector<PageSlot> slots;
    for (const std::uint64_t page : pages)
        slots.push_back({.source = {.path = pdf, .page_index = page, .is_pdf_page = true}});
    return measure(std::move(slots), PageMeasure::Unit, {});
}

}  // namespace lumora::pdf_ops
