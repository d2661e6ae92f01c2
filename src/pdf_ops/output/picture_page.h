#pragma once

#include <map>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjectHandle.hh>
#include <string>

#include "pdf_ops/joining/placed_page.h"
#include "store/page_slots.h"

// For .cpp files only.
namespace lumora::pdf_ops {

struct OutputPicture {
    QPDFObjectHandle image;
    PaperSize size;      // in points, as it stands upright
    QPDFMatrix upright;  // turns the stored picture upright within the unit square
};

// By their bytes: all photographs of a camera share one.
using ColorProfiles = std::map<std::string, QPDFObjectHandle>;

// The picture of a slot, cropped, but not turned as the user wants it. Stays as it is packed in its
// file whenever a PDF can hold it so.
[[nodiscard]] Result<OutputPicture> add_picture(QPDF& output, ColorProfiles& profiles,
                                                const PageSource& source,
                                                const std::optional<SourceRect>& crop);

// A page that shows only this picture.
[[nodiscard]] PlacedPage make_picture_page(QPDF& output, const OutputPicture& picture, int rotation,
                                           PageFitMode fit_mode);

}  // namespace lumora::pdf_ops
