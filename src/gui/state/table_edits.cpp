#include "gui/state/table_edits.h"

#include <utility>

#include "gui/state/record_edits.h"
#include "table/editing/cell_merging.h"
#include "table/editing/rule_edit.h"
#include "table/editing/table_frames.h"

namespace lumora::gui {

void TableEdits::cancel_drag() {
    drag_.reset();
    page_.preview({});
}

bool TableEdits::edit_table(std::string label, const std::function<Result<>(Page&)>& change) {
    if (!text_.commit_pending_text_edit()) return false;
    std::optional<std::string> refusal;
    const Result<> saved = page_.change(std::move(label), [&](Page& page) -> Result<> {
        const Result<> changed = change(page);
        if (!changed) refusal = changed.error().message;
        page.table_structure_edited |= changed.has_value();
        return changed;
    });
    cancel_drag();
    if (saved) return true;
    if (refusal)
        services_.notify(NoticeKind::Notice, *refusal);
    else
        services_.notify(NoticeKind::Error, "Lỗi lưu thay đổi bảng: " + saved.error().message);
    return false;
}

bool TableEdits::edit_table_rule_segment(std::string_view table_id, const TableRule& rule) {
    return edit_table("Kẻ đường bảng", [&](Page& page) {
        return table::apply_rule_segment_edit(page, table_id, rule, false);
    });
}

bool TableEdits::erase_table_rule(std::string_view table_id, std::span<const TableRule> rules) {
    return edit_table("Tẩy đường kẻ bảng",
                      [&](Page& page) { return table::erase_rule_merge_cells(page, table_id, rules); });
}

bool TableEdits::create_table_frame(Point corner, Point opposite) {
    table::NewTable made;
    const bool created = edit_table("Kẻ khung bảng mới", [&](Page& page) -> Result<> {
        made = TRY(table::create_table_from_frame(page, corner, opposite));
        return {};
    });
    if (!created) return false;
    text_.begin_table_cell_edit(made.table_id, made.cell_id);
    services_.notify(NoticeKind::Success, "Đã tạo khung bảng mới");
    return true;
}

bool TableEdits::delete_table(std::string_view table_id) {
    const bool deleted = edit_table("Xóa bảng biểu", [id = std::string(table_id)](Page& page) {
        return table::delete_table_restore_lines(page, id);
    });
    if (deleted) services_.notify(NoticeKind::Success, "Đã xóa bảng biểu.");
    return deleted;
}

bool TableEdits::begin_table_rule_drag(const table::TableRuleSegment& rule) {
    if (!text_.commit_pending_text_edit()) return false;
    const std::shared_ptr<const Page> page = page_.stored_record();
    const Table* table = page ? find_table(*page, rule.table_id) : nullptr;
    if (!table || page_.is_closed(*page_.ref())) return false;
    drag_.reset();
    if (const auto drag = table::begin_rule_drag(*table, rule, static_cast<float>(page->width),
                                                 static_cast<float>(page->height)))
        drag_ = {page, *drag};
    return drag_.has_value();
}

void TableEdits::preview_table_rule_drag(float position) {
    if (!drag_ || drag_->page != page_.stored_record()) return;  // another page is shown by now
    drag_->rule.position = position;
    Page page = *drag_->page;
    table::drag_rule_to(*table::find_table(page, drag_->rule.table_id), drag_->rule, position);
    page_.preview(std::make_shared<const Page>(std::move(page)));
}

bool TableEdits::move_table_rule() {
    const auto drag = std::exchange(drag_, std::nullopt);
    if (!drag || page_.record() == page_.stored_record()) {  // it was not moved
        cancel_drag();
        return false;
    }
    const std::shared_ptr<const Page> before = page_.stored_record();
    const Result<> saved = page_.change("Chỉnh đường kẻ bảng", [&](Page& page) -> Result<> {
        Table* table = table::find_table(page, drag->rule.table_id);
        if (!table) return fail("Không tìm thấy bảng");
        const Table unmoved = *table;
        table::drag_rule_to(*table, drag->rule, drag->rule.position);
        page.table_structure_edited |= *table != unmoved;
        return {};
    });
    cancel_drag();
    if (!saved) {
        services_.notify(NoticeKind::Error, "Lỗi lưu đường kẻ bảng: " + saved.error().message);
        return false;
    }
    if (*page_.stored_record() == *before) return false;
    services_.set_status("Đã cập nhật đường kẻ bảng.");
    return true;
}

}  // namespace lumora::gui
