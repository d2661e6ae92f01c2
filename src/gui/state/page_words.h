#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "gui/state/documents.h"
#include "gui/state/editor_services.h"
#include "gui/state/followed_task.h"
#include "gui/state/shown_page.h"
#include "pdf_ops/markup/snapping.h"

namespace lumora::gui {

// How text is turned that runs from one point of the page to the other: clockwise quarters, 0 to 3.
[[nodiscard]] std::uint8_t turns_of_text(Point from, Point to);

// Where the words of the current page stand, so that marks and selections snap to
// them: from the PDF's own text, else from the recognised lines, else from the look of the page.
class CurrentPageWords {
  public:
    CurrentPageWords(EditorServices& services, Documents& documents, ShownPage& page)
        : services_(services), documents_(documents), shown_(page) {}

    std::function<void()> on_changed = [] {};  // they have come

    struct Words {
        std::vector<pdf_ops::TextBox> boxes;  // on the page turned until its text stands upright
        std::vector<std::uint64_t> blocks;    // see pdf_ops::PageWords; cells of tables are blocks
        std::uint8_t turns = 0;               // that bring them back onto the page as shown
        [[nodiscard]] pdf_ops::PageWords view() const { return {boxes, blocks}; }
    };

    // Gives at once what is there; null while they are being looked for.
    [[nodiscard]] std::shared_ptr<const Words> get();

  private:
    EditorServices& services_;
    Documents& documents_;
    ShownPage& shown_;
    FollowedTask task_{services_.tool_tasks};
    SlotPointer page_;                    // that the words are of
    std::shared_ptr<const Page> record_;  // as it was then
    std::shared_ptr<const Words> words_;
};

}  // namespace lumora::gui
