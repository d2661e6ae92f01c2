#pragma once

#include <qpdf/QPDFObjectHandle.hh>
#include <string>

#include "base/result.h"

// For .cpp files only: what pages of a PDF say about themselves.
namespace lumora::pdf_ops {

// In the page's own coordinates: points unless the page has a /UserUnit, y grows upwards.
struct PdfBox {
    double x0 = 0;
    double y0 = 0;
    double x1 = 0;
    double y1 = 0;
    [[nodiscard]] double width() const { return x1 - x0; }
    [[nodiscard]] double height() const { return y1 - y0; }
    bool operator==(const PdfBox&) const = default;
};

// Files name the corners in any order.
[[nodiscard]] Result<PdfBox> read_pdf_box(QPDFObjectHandle box);
[[nodiscard]] QPDFObjectHandle make_pdf_box(const PdfBox& box);

// What the page or the nearest of its ancestors says; null when none does.
[[nodiscard]] QPDFObjectHandle find_inherited_page_attribute(QPDFObjectHandle page, const std::string& key);

// Clockwise degrees from 0 to 359; what is no whole number counts as 0.
[[nodiscard]] int read_page_rotation(QPDFObjectHandle rotate);

// The part of the page that readers show: its CropBox within its MediaBox.
[[nodiscard]] Result<PdfBox> read_visible_box(const QPDFObjectHandle& page);

// Points for each unit of the page's own coordinates; 1 unless the page says otherwise.
[[nodiscard]] double read_user_unit(const QPDFObjectHandle& page);

// Makes an object known to the page's operators in one category (/Font, /XObject) and gives the name
// that they use: `name`, or one like it when the page already calls something else so. Resources that
// other pages share are copied first, never changed.
std::string add_page_resource(QPDFObjectHandle page, const std::string& category, const std::string& name,
                              const QPDFObjectHandle& object);

}  // namespace lumora::pdf_ops
