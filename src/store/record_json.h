#pragma once

#include <string>
#include <string_view>

#include "base/result.h"
#include "store/records.h"

// The JSON form of the records. Reading forgives a missing or unknown key and refuses a
// wrong type; an unknown layout role reads as Unknown. Floats that are not finite are
// written as 0.
namespace lumora {

enum class JsonStyle { Compact, Indented };  // Indented: two spaces

[[nodiscard]] std::string to_json(const Document& document, JsonStyle style);
[[nodiscard]] std::string to_json(const Page& page, JsonStyle style);
[[nodiscard]] Result<Document> document_from_json(std::string_view json);
[[nodiscard]] Result<Page> page_from_json(std::string_view json);

}  // namespace lumora
