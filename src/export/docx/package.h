#pragma once

#include <filesystem>
#include <string>

#include "base/result.h"
#include "export/docx/model.h"

namespace lumora::docx {

// The main part of the package, as XML.
[[nodiscard]] std::string document_xml(const Document& document);

// Packs the document into a file, over whatever stands at `path`: give it a temporary one.
[[nodiscard]] Result<> write_package(const Document& document, const std::filesystem::path& path);

}  // namespace lumora::docx
