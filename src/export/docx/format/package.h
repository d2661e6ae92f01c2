#pragma once

#include <filesystem>
#include <string>

#include "base/result.h"
#include "export/docx/format/model.h"

namespace lumora::docx {

// Headings of these outline levels, from 0 on, have a style of their own.
inline constexpr int heading_styles = 3;

inline constexpr std::string_view word_namespace =
    "http://schemas.openxmlformats.org/wordprocessingml/2006/main";

// A header or footer, which is a part of the package of its own. The name is its relation's as well.
// Text at the right margin needs one for each width of the text.
struct RunningPart {
    std::string name;
    std::string_view kind;  // "header" or "footer"
    const std::vector<Paragraph>* paragraphs;
    std::int32_t text_width;  // of the sections that have it; 0: any
};

[[nodiscard]] std::vector<RunningPart> running_parts(const Document& document);
[[nodiscard]] std::string running_xml(const RunningPart& part);

// The footnotes, as XML.
[[nodiscard]] std::string notes_xml(const Document& document);

// The main part of the package, as XML.
[[nodiscard]] std::string document_xml(const Document& document);

// Packs the document into a file, over whatever stands at `path`: give it a temporary one.
[[nodiscard]] Result<> write_package(const Document& document, const std::filesystem::path& path);

}  // namespace lumora::docx
