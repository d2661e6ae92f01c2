#pragma once

// For .cpp files only: watermark and page numbers in files that people write by hand.

#include "store/strict_json.h"

namespace lumora {

// Throws when the path of a logo is not UTF-8.
[[nodiscard]] Json serialize_watermark_config(const WatermarkConfig& config);
[[nodiscard]] Json serialize_page_number_config(const PageNumberConfig& config);

// Every field is required but the logo.
void read_strictly(const Json& json, WatermarkConfig& config);
void read_strictly(const Json& json, PageNumberConfig& config);

}  // namespace lumora
