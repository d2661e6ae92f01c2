#include "gui/shell/dropped_files.h"

#include <QMimeData>
#include <QUrl>

namespace lumora::gui {

std::vector<std::filesystem::path> dropped_files(const QMimeData& data) {
    std::vector<std::filesystem::path> paths;
    for (const QUrl& url : data.urls())
        if (url.isLocalFile()) paths.emplace_back(url.toLocalFile().toStdString());
    return paths;
}

}  // namespace lumora::gui
