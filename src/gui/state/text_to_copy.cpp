#include "gui/state/text_to_copy.h"

#include "command/covered_text.h"
#include "gui/state/record_edits.h"

namespace lumora::gui {
std::shared_ptr<const Page> page_to_copy(const EditorState& state) {
    const std::shared_ptr<const Page> record = state.page.record();
    const auto ref = state.documents.page_ref(state.documents.current_page());
    if (!record || !ref) return record;
    const PageSlot& slot = *state.documents.tab()->pages()[state.documents.current_page()];
    if (slot.redactions.empty()) return record;
    Page page = *record;
    command::leave_out_covered_text(
        page, command::find_covered_areas(state.services.context, ref->project_id, slot, page));
    return std::make_shared<const Page>(std::move(page));
}

std::string text_to_copy(const EditorState& state) {
    const auto record = state.page.record(), page = page_to_copy(state);
    if (page == record) return state.page.edit_text();
    const auto whole = text_at(*record, state.page.edit_focus()),
               left = text_at(*page, state.page.edit_focus());
    if (!left) return {};
    return whole == left ? state.page.edit_text() : std::string(*left);
}

bool may_copy(const EditorState& state, std::string_view part) {
    const std::string text = text_to_copy(state);
    return text == state.page.edit_text() || text.contains(part);
}

}  // namespace lumora::gui
