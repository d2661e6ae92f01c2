#include "gui/parts/save_pdf.h"

#include <algorithm>
#include <set>

#include "gui/parts/file_dialogs.h"
#include "gui/parts/questions.h"
#include "pdf_ops/output/digital_signature.h"
#include "pdf_ops/split/output_names.h"

namespace lumora::gui {

namespace {

// The documents that people get are mostly signed. `then` runs when they want a copy all the same.
void tell_of_signatures(QWidget& window, EditorState& state, std::function<void()> then) {
    std::set<std::filesystem::path> files;
    for (const SlotPointer& page : state.tab()->pages())
        if (page->source.is_pdf_page) files.insert(page->source.path);
    const auto go_on = [&window, &state, then, choice = state.choice()](bool is_signed) {
        if (!state.show_choice(choice)) return;
        if (!is_signed) return then();
        ask(window, "PDF có chữ ký số",
            "Chữ ký số chỉ có giá trị trong tệp gốc. Bản lưu mới vẫn hiện hình chữ ký và con dấu, "
            "nhưng không còn chữ ký số.\n\nTệp gốc được giữ nguyên.",
            {{"Lưu bản mới", then}, {"Hủy", {}}});
    };
    const auto started = state.tool_tasks().start([files, go_on] {
        const bool is_signed = std::ranges::any_of(files, pdf_ops::has_digital_signature);
        return [is_signed, go_on] { go_on(is_signed); };
    });
    if (!started) then();
}

}  // namespace

void save_pdf(QWidget& window, EditorState& state, bool as_new, std::function<void()> started) {
    if (!state.tab()) return;
    const auto save = [&state, started](const std::filesystem::path& path) {
        state.save_document_to_path(path);
        started();
    };
    if (!as_new && !state.tab()->saved_path.empty()) return save(state.tab()->saved_path);
    tell_of_signatures(window, state, [&window, &state, save] {
        const auto suggested = pdf_ops::build_default_save_name(state.tab()->source_path);
        choose_target(window, state, "Lưu PDF", suggested, "Tài liệu PDF", "pdf", save);
    });
}

void save_selected_pages(QWidget& window, EditorState& state) {
    if (!state.tab()) return;
    const auto suggested = state.tab()->source_path.parent_path() / (state.tab()->title + "_tach_trang.pdf");
    choose_target(window, state, "Xuất trang đã chọn", suggested, "Tài liệu PDF", "pdf",
                  [&state](const std::filesystem::path& path) { state.save_selected_pages_to(path); });
}

}  // namespace lumora::gui
