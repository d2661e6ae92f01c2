#include "gui/state/text_to_copy.h"

#include "command/covered_text.h"
#include "gui/state/record_edits.h"

namespace lumora::gui {
std::shared_ptr<const Page> page_to_copy(const EditorState& state) {
    const std::shared_ptr<const Page> record = state.record();
    const auto ref = state.page_ref(state.current_page());
    if (!record || !ref) return record;
    const PageSlot& slot = *state.tab()->pages()[state.current_page()];
    if (slot.redactions.empty()) return record;
    Page page = *record;
    command::leave_out_covered_text(
        page, command::find_covered_areas(state.context(), ref->project_id, slot, page));
    return std::make_shared<const Page>(std::move(page));
}

std::string text_to_copy(const EditorState& state) {
    const auto record = state.record(), page = page_to_copy(state);
    if (page == record) return state.edit_text();
    const auto whole = text_at(*record, state.edit_focus()), left = text_at(*page, state.edit_focus());
    if (!left) return {};
    return whole == left ? state.edit_text() : std::string(*left);
}

bool may_copy(const EditorState& state, std::string_view part) {
    const std::string text = text_to_copy(state);
    return text == state.edit_text() || text.contains(part);
}

}  // namespace lumora::gui
