#pragma once

#include <fmt/format.h>

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

#include "base/result.h"
#include "platform/files.h"
#include "render/pdfium.h"

namespace lumora {

// Closes what PDFium opened.
template <typename T>
using Handle = std::unique_ptr<T, void (*)(T*)>;

[[nodiscard]] Error last_pdfium_error(const Pdfium& pdfium);

class OpenPdf {
  public:
    // `message` begins what the user reads when it fails; the path follows.
    static Result<OpenPdf> open(const Pdfium& pdfium, const std::filesystem::path& path, const char* message);

    [[nodiscard]] const Pdfium& pdfium() const { return pdfium_; }
    [[nodiscard]] PdfiumDocument* document() const { return source_->handle.get(); }
    [[nodiscard]] std::uint32_t page_count() const;

    // `message` has places for the page and what PDFium says of it.
    [[nodiscard]] Result<Handle<PdfiumPage>> page(
        std::uint32_t index, fmt::format_string<std::uint32_t&, std::string&> message) const;

    // What the file says of the stream whose data PDFium read last; empty: that can't be told.
    [[nodiscard]] std::string dictionary_before_last_read() const;

  private:
    // PDFium reads from `file` for as long as the document is open.
    struct Source {
        static int read(void* source, unsigned long position, unsigned char* buffer, unsigned long size);

        File file;
        unsigned long last_read = 0;
        PdfiumFileAccess access{};
        Handle<PdfiumDocument> handle{nullptr, nullptr};
    };
    OpenPdf(const Pdfium& pdfium, std::unique_ptr<Source> source)
        : pdfium_(pdfium), source_(std::move(source)) {}

    const Pdfium& pdfium_;
    std::unique_ptr<Source> source_;
};

}  // namespace lumora
