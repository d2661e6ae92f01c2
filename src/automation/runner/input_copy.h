#pragma once

#include <filesystem>
#include <string>

#include "base/result.h"
#include "jobs/command_context.h"
#include "platform/temporary_folder.h"

namespace lumora::automation {

struct InputCopy {
    std::filesystem::path path;  // with the name of the input
    std::string digest;          // of its content
};

// Puts a copy of an input into `folder`: pages are read one by one, and the scanner may put the next document
// in its place at any moment.
[[nodiscard]] Result<InputCopy> copy_input(const std::filesystem::path& input,
                                           const std::filesystem::path& folder);

// A folder for such copies and for the pictures of many pages.
[[nodiscard]] Result<TemporaryFolder> make_workshop(const CommandContext& context);

}  // namespace lumora::automation
