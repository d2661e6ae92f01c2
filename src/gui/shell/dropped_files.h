#pragma once

#include <filesystem>
#include <vector>

class QMimeData;

namespace lumora::gui {

// The files of this machine that are being dragged, in the order in which they were given.
[[nodiscard]] std::vector<std::filesystem::path> dropped_files(const QMimeData& data);

}  // namespace lumora::gui
