#pragma once

#include <string>
#include <string_view>

#include "base/result.h"
#include "store/project_store.h"

namespace lumora::command {

// The name, without extension, of a document's results in a folder that other documents write
// to as well: `name`, or "name (2)" and so on while another document's results are called so.
// The store remembers it: the same source gets the same name again, and a name is free once the
// project that had it is gone.
[[nodiscard]] Result<std::string> claim_export_name(const ProjectStore& store, const Document& document,
                                                    std::string_view name);

}  // namespace lumora::command
