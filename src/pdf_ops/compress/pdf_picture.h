#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <qpdf/Buffer.hh>
#include <qpdf/QPDFObjectHandle.hh>
#include <string>
#include <vector>

#include "pdf_ops/compress/picture_rows.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// A picture of a PDF that may be packed anew as JPEG, taken out of its document: any thread may
// decode it, while the document itself belongs to one.
struct PdfPicture {
    PictureShape shape;
    bool jpeg = false;                 // what lies behind `filters`; else plain pixels
    std::vector<std::string> filters;  // as their names and parameters are written in a PDF
    std::vector<std::string> parameters;
    std::shared_ptr<Buffer> data;
};

// Nothing for pictures that would suffer: stencils, fax pages and other line art, palettes, small
// pictures, those whose colours choose what is clear. Masks are kept as they are: a PDF stretches
// them over their picture, whatever its size.
[[nodiscard]] std::optional<PdfPicture> take_picture(QPDFObjectHandle stream);

// Hands the rows of the picture to `use`; false when they can't be read. What `use` made is only
// good after true.
[[nodiscard]] bool with_rows(const PdfPicture& picture,
                             const std::function<bool(std::unique_ptr<PictureRows>)>& use);

// Puts the JPEG in the place of the picture's data; the colours keep their meaning.
void replace_picture(QPDFObjectHandle stream, const std::string& jpeg, std::uint32_t width,
                     std::uint32_t height);

}  // namespace lumora::pdf_ops
