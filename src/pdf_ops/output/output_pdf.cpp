#include "pdf_ops/output/output_pdf.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/file_write.h"
#include "pdf_ops/output/assemble.h"

namespace lumora::pdf_ops {

Result<std::string> build_output_pdf(const std::vector<PageSlot>& slots, const PageDecorations& decorations,
                                     PdfReader&) {
    if (slots.empty()) return fail("Không có trang nào để xuất PDF");
    if (slots.size() > max_output_pages)
        return fail(fmt::format("Số trang vượt giới hạn tối đa ({} trang)", max_output_pages));
    // Never a file in which something covered can still be read.
    if (std::ranges::any_of(slots, [](const PageSlot& slot) { return !slot.redactions.empty(); }))
        return fail("Thiếu PDFium renderer để thực hiện True Auto-Redact");
    std::string bytes;
    TRY(assemble_pdf({slots, decorations}, [&](std::string_view piece) { bytes += piece; }));
    return bytes;
}

Result<std::size_t> export_pdf_to_file(const std::vector<PageSlot>& slots, const PageDecorations& decorations,
                                       const std::filesystem::path& target, PdfReader& reader) {
    const std::string bytes = TRY(build_output_pdf(slots, decorations, reader));
    TRY(write_file_atomic(target, bytes));
    return slots.size();
}

Result<std::size_t> save_pages_as_pdf(const std::vector<PageSlot>& slots,
                                      const std::filesystem::path& target) {
    return export_pdf_to_file(slots, {}, target);
}

}  // namespace lumora::pdf_ops
