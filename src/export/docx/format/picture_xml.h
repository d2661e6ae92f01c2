#pragma once

#include <cstddef>

#include "export/docx/format/model.h"
#include "export/docx/format/xml.h"

namespace lumora::docx {

// `number` counts the pictures of the document.
void write_picture(XmlWriter& xml, const Picture& picture, std::size_t number);

}  // namespace lumora::docx
