#pragma once

#include <QImage>
#include <string_view>

#include "base/result.h"
#include "render/pdf_reader.h"

namespace lumora::gui {

// A page of a PDF that lies in memory.
[[nodiscard]] Result<QImage> render_page_of(PdfReader& reader, std::string_view pdf, std::size_t page,
                                            float dpi);

}  // namespace lumora::gui
