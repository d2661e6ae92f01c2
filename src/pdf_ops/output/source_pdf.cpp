#include "pdf_ops/output/source_pdf.h"

#include <sys/mman.h>
#include <sys/stat.h>

#include <cerrno>
#include <qpdf/QPDFExc.hh>

#include "platform/files.h"

namespace lumora::pdf_ops {

SourcePdf::Mapping::~Mapping() {
    if (bytes) munmap(bytes, size);
}

Result<std::unique_ptr<SourcePdf>> SourcePdf::open(const std::filesystem::path& path) {
    const File file = TRY(open_regular_file_limited(path, max_image_file_bytes));
    const std::string failure = "Không thể nạp cấu trúc PDF: " + path.string();
    struct stat status {};
    if (fstat(file.descriptor(), &status) != 0) return fail(failure, system_error(errno));
    if (status.st_size == 0) return fail(failure);
    auto source = std::make_unique<SourcePdf>();
    // Thousands of files may be joined: a mapping keeps none of them open.
    source->mapping_.size = static_cast<std::size_t>(status.st_size);
    void* bytes = mmap(nullptr, source->mapping_.size, PROT_READ, MAP_PRIVATE, file.descriptor(), 0);
    if (bytes == MAP_FAILED) return fail(failure, system_error(errno));
    source->mapping_.bytes = bytes;
    try {
        source->pdf_.setSuppressWarnings(true);
        source->pdf_.processMemoryFile("PDF", static_cast<const char*>(bytes), source->mapping_.size);
        source->pages_ = source->pdf_.getAllPages();
    } catch (const QPDFExc& error) {
        if (error.getErrorCode() == qpdf_e_password)
            return fail(failure, Error("Tệp được bảo vệ bằng mật khẩu"));
        return fail(failure, Error(error.what()));
    } catch (const std::exception& error) {
        return fail(failure, Error(error.what()));
    }
    return source;
}

}  // namespace lumora::pdf_ops
