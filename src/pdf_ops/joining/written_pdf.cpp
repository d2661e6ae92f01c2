#include "pdf_ops/joining/written_pdf.h"

#include <fmt/format.h>

namespace lumora::pdf_ops {

Result<> check_page_count(std::size_t pages) {
    if (pages == 0) return fail("Không có trang nào để xuất PDF");
    if (pages > max_output_pages)
        return fail(fmt::format("Số trang vượt giới hạn tối đa ({} trang)", max_output_pages));
    return {};
}

Result<WrittenPdf> save_pdf(const std::function<Result<WrittenPdf>(const WritePiece&)>& produce,
                            const std::filesystem::path& target) {
    WrittenPdf written;
    TRY(write_file_via_tmp(
        [&](const WritePiece& write) -> Result<> {
            written = TRY(produce(write));
            return {};
        },
        target));
    return written;
}

}  // namespace lumora::pdf_ops
