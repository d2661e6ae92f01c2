#pragma once

#include <filesystem>
#include <vector>

#include "store/project_store.h"

namespace lumora::gui {

// The files with work that a crash or a power cut left unsaved. Opening one brings its work back. Ask before
// the first document is open: what is being worked on now counts as well.
[[nodiscard]] std::vector<std::filesystem::path> find_left_work(const ProjectStore& store);

}  // namespace lumora::gui
