#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "base/geometry.h"
#include "gui/state/text_edits.h"
#include "table/editing/rule_drag.h"

namespace lumora::gui {

// Frames and rules of the tables on the shown page, in pixels of the page. Texts of cells: TextEdits.
class TableEdits {
  public:
    TableEdits(EditorServices& services, ShownPage& page, TextEdits& text)
        : services_(services), page_(page), text_(text) {}

    bool edit_table_rule_segment(std::string_view table_id, const TableRule& rule);  // draws it
    bool erase_table_rule(std::string_view table_id, std::span<const TableRule> rules);
    bool create_table_frame(Point corner, Point opposite);
    bool delete_table(std::string_view table_id);

    // Dragging a rule: previews show in ShownPage::record() only, until it is let go. False: it can't be
    // moved.
    bool begin_table_rule_drag(const table::TableRuleSegment& rule);
    void preview_table_rule_drag(float position);
    bool move_table_rule();  // lets it go
    void cancel_drag();

  private:
    bool edit_table(std::string label, const std::function<Result<>(Page&)>& change);

    EditorServices& services_;
    ShownPage& page_;
    TextEdits& text_;

    struct Drag {
        std::shared_ptr<const Page> page;  // that it was begun on
        table::RuleDragState rule;
    };
    std::optional<Drag> drag_;
};

}  // namespace lumora::gui
