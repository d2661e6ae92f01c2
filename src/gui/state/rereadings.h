#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "command/region_recognition.h"
#include "gui/state/documents.h"

namespace lumora::gui {

// Reading parts of the shown page again, in the background. Each is one step to undo.
class Rereadings {
  public:
    Rereadings(EditorServices& services, ShownPage& page, TextEdits& text, Documents& documents)
        : services_(services), page_(page), text_(text), documents_(documents) {}

    void reread_focused_line();
    bool adjust_ocr_line_box(std::string_view line_id, const Box& box);  // after a drag of the line's box
    void reocr_table(std::string_view table_id, std::optional<std::string> cell_id = {});
    void rescan_page_tables();
    void rescan_page_layout();

    // Reading what a frame on the page holds. First prepare; `then` tells whether the page has it now.
    bool prepare_region_reading(command::RegionRecognitionMode mode);
    bool recognize_region(const command::PageFrame& frame, command::RegionRecognitionMode mode,
                          std::function<void(bool)> then);

  private:
    struct Report {
        NoticeKind kind;
        std::string text;
        bool joins_last_step = false;  // which made it necessary
    };
    // Writes the page itself and says what came of it.
    using Work = std::function<Result<Report>(CommandContext&, const PageRef&)>;
    void read_again(std::string label, std::string failure, const Work& work);
    bool start_reading(std::string label, std::string failure, const Work& work,
                       std::function<void(bool)> then);
    void reread_line(std::string label, bool joins_last_step);

    EditorServices& services_;
    ShownPage& page_;
    TextEdits& text_;
    Documents& documents_;
};

}  // namespace lumora::gui
