#include "pdf_ops/objects/page_size.h"

#include <cmath>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjectHandle.hh>

#include "pdf_ops/objects/page_attributes.h"

namespace lumora::pdf_ops {
namespace {

Result<PdfPageSize> read_pdf_page_size(const QPDFObjectHandle& page) {
    QPDFObjectHandle box = find_inherited_page_attribute(page, "/CropBox");
    if (box.isNull()) box = find_inherited_page_attribute(page, "/MediaBox");
    if (box.isNull()) return fail("Trang PDF không có kích thước");
    const PdfBox sides = TRY(read_pdf_box(box));
    const double unit = read_user_unit(page);
    PdfPageSize size{static_cast<float>(sides.width() * unit), static_cast<float>(sides.height() * unit)};
    if (!(size.width > 0 && size.height > 0 && std::isfinite(size.width) && std::isfinite(size.height)))
        return fail("Kích thước trang PDF không hợp lệ");
    if (read_page_rotation(find_inherited_page_attribute(page, "/Rotate")) % 180 == 90)
        std::swap(size.width, size.height);
    return size;
}

}  // namespace

Result<std::vector<PdfPageSize>> collect_pdf_pages(std::string_view pdf) {
    try {
        QPDF document;
        document.setSuppressWarnings(true);
        document.processMemoryFile("PDF", pdf.data(), pdf.size());
        std::vector<PdfPageSize> sizes;
        for (const QPDFObjectHandle& page : document.getAllPages())
            sizes.push_back(TRY(read_pdf_page_size(page)));
        return sizes;
    } catch (const std::exception& error) {
        return fail("Không thể đọc PDF", Error(error.what()));
    }
}

}  // namespace lumora::pdf_ops
