#include "pdf_ops/objects/page_size.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjectHandle.hh>

namespace lumora::pdf_ops {
namespace {

constexpr int max_tree_depth = 100;  // a page tree may be a circle in a damaged file

// What the page or the nearest of its ancestors says; null when none does.
QPDFObjectHandle find_inherited_page_attribute(QPDFObjectHandle node, const char* key) {
    for (int depth = 0; depth < max_tree_depth && node.isDictionary(); ++depth) {
        if (QPDFObjectHandle value = node.getKey(key); !value.isNull()) return value;
        node = node.getKey("/Parent");
    }
    return QPDFObjectHandle::newNull();
}

// Left, bottom, right, top. Files name the corners in any order.
Result<std::array<double, 4>> read_pdf_box(QPDFObjectHandle box) {
    if (!box.isArray()) return fail("Hộp trang PDF không phải mảng 4 phần tử");
    if (box.getArrayNItems() != 4) return fail("Hộp trang PDF phải có đúng 4 phần tử");
    std::array<double, 4> values;
    for (int i = 0; i < 4; ++i)
        if (!box.getArrayItem(i).getValueAsNumber(values[static_cast<std::size_t>(i)]))
            return fail("Giá trị tọa độ PDF không phải kiểu số");
    return std::array{std::min(values[0], values[2]), std::min(values[1], values[3]),
                      std::max(values[0], values[2]), std::max(values[1], values[3])};
}

Result<PdfPageSize> read_pdf_page_size(const QPDFObjectHandle& page) {
    QPDFObjectHandle box = find_inherited_page_attribute(page, "/CropBox");
    if (box.isNull()) box = find_inherited_page_attribute(page, "/MediaBox");
    if (box.isNull()) return fail("Trang PDF không có kích thước");
    const auto [left, bottom, right, top] = TRY(read_pdf_box(box));

    double unit = 1;
    if (!find_inherited_page_attribute(page, "/UserUnit").getValueAsNumber(unit) || !(unit > 0) ||
        !std::isfinite(unit))
        unit = 1;
    PdfPageSize size{static_cast<float>((right - left) * unit), static_cast<float>((top - bottom) * unit)};
    if (!(size.width > 0 && size.height > 0 && std::isfinite(size.width) && std::isfinite(size.height)))
        return fail("Kích thước trang PDF không hợp lệ");

    QPDFObjectHandle rotation = find_inherited_page_attribute(page, "/Rotate");
    if (rotation.isInteger() && std::abs(rotation.getIntValue() % 180) == 90)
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
