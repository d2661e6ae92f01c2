#pragma once

#include <filesystem>
#include <string>

#include "base/result.h"
#include "export/docx/model.h"

namespace lumora::docx {

// Headings of these outline levels, from 0 on, have a style of their own.
inline constexpr int heading_styles = 3;

// The main part of the package, as XML.
[[nodiscard]] std::string document_xml(const Document& document);

// Packs the document into a file, over whatever stands at `path`: give it a temporary one.
[[nodiscard]] Result<> write_package(const Document& document, const std::filesystem::path& path);

}  // namespace lumora::docx
