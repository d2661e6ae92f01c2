#pragma once

// For tests: a written PDF, open for a look at its objects.

#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjectHandle.hh>
#include <stdexcept>
#include <string>

#include "pdf_ops/objects/page_attributes.h"
#include "pdf_ops/output/output_pdf.h"
#include "render/test_pdf.h"

namespace lumora::pdf_ops {

class OpenPdf {
  public:
    explicit OpenPdf(std::string bytes) : bytes_(std::move(bytes)) {
        pdf.processMemoryFile("output", bytes_.data(), bytes_.size());
    }
    QPDFObjectHandle page(std::size_t index) { return pdf.getAllPages().at(index); }
    PdfBox media_box(std::size_t index) { return *read_pdf_box(page(index).getKey("/MediaBox")); }
    std::string content(std::size_t index) {
        std::string all;
        QPDFObjectHandle contents = page(index).getKey("/Contents");
        for (auto& part : contents.isArray() ? contents.getArrayAsVector() : std::vector{contents})
            all += data_of(part);
        return all;
    }
    static std::string data_of(QPDFObjectHandle stream) {
        const auto data = stream.getStreamData();
        return {reinterpret_cast<const char*>(data->getBuffer()), data->getSize()};
    }
    // Everything that can be read in the file, unpacked.
    std::string all_text() {
        std::string all;
        for (QPDFObjectHandle& object : pdf.getAllObjects()) {
            all += object.isStream() ? object.getDict().unparseResolved() : object.unparseResolved();
            if (object.isStream() && !object.getDict().getKey("/Subtype").isNameAndEquals("/Image"))
                all += data_of(object);
        }
        return all;
    }

    QPDF pdf;

  private:
    std::string bytes_;
};

inline OpenPdf written(const std::vector<PageSlot>& slots, const PageDecorations& decorations = {}) {
    auto bytes = build_output_pdf(slots, decorations);
    if (!bytes) throw std::runtime_error(bytes.error().with_causes());
    return OpenPdf(std::move(*bytes));
}

inline PageSlot pdf_page(const std::filesystem::path& path, std::uint64_t index = 0) {
    return {.source = {path, index, true}};
}

}  // namespace lumora::pdf_ops
