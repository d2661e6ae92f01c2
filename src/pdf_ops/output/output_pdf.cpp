#include "pdf_ops/output/output_pdf.h"

#include <fmt/format.h>

#include "pdf_ops/output/burnt_pages.h"
#include "pdf_ops/output/writer_process.h"
#include "platform/output_file.h"

namespace lumora::pdf_ops {
namespace {

Result<> write_pages(const std::vector<PageSlot>& slots, const PageDecorations& decorations,
                     PdfReader& reader, const OutputProgress& progress, const WritePiece& write) {
    if (slots.empty()) return fail("Không có trang nào để xuất PDF");
    if (slots.size() > max_output_pages)
        return fail(fmt::format("Số trang vượt giới hạn tối đa ({} trang)", max_output_pages));
    if (!decorations.positions.empty() && decorations.positions.size() != slots.size())
        return fail("Không thể tạo tệp PDF", Error("positions"));
    const TemporaryFolder folder =
        TRY(TemporaryFolder::create(std::filesystem::temp_directory_path(), "lumora-pages-"));
    std::size_t drawn = 0;
    const auto go_on = [&]() -> Result<> { return progress ? progress(drawn) : Result<>(); };
    const OutputJob job = TRY(burn_redacted_pages(slots, decorations, reader, folder, [&](std::size_t pages) {
        drawn = pages;
        return go_on();
    }));
    return assemble_pdf_apart(job, go_on, write);
}

}  // namespace

Result<std::string> build_output_pdf(const std::vector<PageSlot>& slots, const PageDecorations& decorations,
                                     PdfReader& reader, const OutputProgress& progress) {
    std::string bytes;
    TRY(write_pages(slots, decorations, reader, progress, [&](std::string_view piece) -> Result<> {
        bytes += piece;
        return {};
    }));
    return bytes;
}

Result<std::size_t> export_pdf_to_file(const std::vector<PageSlot>& slots, const PageDecorations& decorations,
                                       const std::filesystem::path& target, PdfReader& reader,
                                       const OutputProgress& progress) {
    TRY(write_file_via_tmp(
        [&](const WritePiece& write) { return write_pages(slots, decorations, reader, progress, write); },
        target));
    return slots.size();
}

Result<std::size_t> save_pages_as_pdf(const std::vector<PageSlot>& slots,
                                      const std::filesystem::path& target) {
    return export_pdf_to_file(slots, {}, target);
}

}  // namespace lumora::pdf_ops
