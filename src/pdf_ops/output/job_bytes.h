#pragma once

#include <string>
#include <string_view>

#include "pdf_ops/output/assemble.h"

namespace lumora::pdf_ops {

// A job on its way to another process of this same program.
[[nodiscard]] std::string encode_job(const OutputJob& job);
[[nodiscard]] Result<OutputJob> decode_job(std::string_view bytes);

}  // namespace lumora::pdf_ops
