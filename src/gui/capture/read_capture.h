#pragma once

#include <QWidget>
#include <functional>
#include <vector>

#include "base/image.h"
#include "jobs/command_context.h"

namespace lumora::gui {

struct ReadingActions {
    std::function<void()> open_in_editor = [] {};
    std::function<void(const QString&)> show_notice = [](const QString&) {};  // "Đã sao chép văn bản"
    // Frames around the words that the reading is unsure of, in pixels of the picture.
    std::function<void(const std::vector<Box>&)> show_doubts = [](const auto&) {};
    std::function<void()> on_closed = [] {};  // by its own button
};

// Begins to read the picture's text and tables, and gives the panel that shows what was found, with
// buttons to copy it. The panel is a child of `parent`, which places and sizes it and deletes it when
// another reading begins; a reading whose panel is gone is cancelled.
[[nodiscard]] QWidget* read_capture(QWidget& parent, CommandContext& context, RgbImage picture,
                                    ReadingActions actions);

}  // namespace lumora::gui
