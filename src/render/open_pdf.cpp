#include "render/open_pdf.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>

namespace lumora {

int OpenPdf::Source::read(void* parameter, unsigned long position, unsigned char* buffer,
                          unsigned long size) {
    auto& source = *static_cast<Source*>(parameter);
    const int descriptor = source.file.descriptor();
    source.last_read = position;
    while (size > 0) {
        const ssize_t count = pread(descriptor, buffer, size, static_cast<off_t>(position));
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) return 0;
        buffer += count;
        position += static_cast<unsigned long>(count);
        size -= static_cast<unsigned long>(count);
    }
    return 1;
}

Error last_pdfium_error(const Pdfium& pdfium) {
    switch (pdfium.FPDF_GetLastError()) {
        case 2:
            return Error("không đọc được tệp");
        case 3:
            return Error("tệp không phải PDF hoặc đã hỏng");
        case 4:
            return Error("tệp được bảo vệ bằng mật khẩu");
        case 5:
            return Error("tệp dùng kiểu mã hóa không được hỗ trợ");
        case 6:
            return Error("trang không tồn tại hoặc đã hỏng");
        default:
            return Error("lỗi không xác định");
    }
}

Result<OpenPdf> OpenPdf::open(const Pdfium& pdfium, const std::filesystem::path& path, const char* message) {
    auto source = std::make_unique<Source>();
    source->file = TRY(open_regular_file_limited(path, max_pdf_file_bytes));
    const off_t size = lseek(source->file.descriptor(), 0, SEEK_END);
    if (size < 0) return std::unexpected(system_error(errno));
    source->access = {static_cast<unsigned long>(size), Source::read, source.get()};
    source->handle = {pdfium.FPDF_LoadCustomDocument(&source->access, nullptr), pdfium.FPDF_CloseDocument};
    if (!source->handle) return fail(message + path.string(), last_pdfium_error(pdfium));
    return OpenPdf(pdfium, std::move(source));
}

std::uint32_t OpenPdf::page_count() const {
    return static_cast<std::uint32_t>(std::max(0, pdfium_.FPDF_GetPageCount(document())));
}

std::string OpenPdf::dictionary_before_last_read() const {
    constexpr unsigned long longest = 4096;
    const unsigned long read = source_->last_read, length = std::min(longest, read);
    std::string before(length, '\0');
    auto* const bytes = reinterpret_cast<unsigned char*>(before.data());
    if (!Source::read(source_.get(), read - length, bytes, length)) return {};
    const std::size_t start = before.rfind(" obj");
    return start == before.npos ? "" : before.substr(start);
}

Result<Handle<PdfiumPage>> OpenPdf::page(std::uint32_t index,
                                         fmt::format_string<std::uint32_t&, std::string&> message) const {
    Handle<PdfiumPage> page(nullptr, pdfium_.FPDF_ClosePage);
    std::string reason = "trang không tồn tại";
    if (index < page_count()) {
        page.reset(pdfium_.FPDF_LoadPage(document(), static_cast<int>(index)));
        if (page) return page;
        reason = last_pdfium_error(pdfium_).message;
    }
    return fail(fmt::format(message, index, reason));
}

}  // namespace lumora
