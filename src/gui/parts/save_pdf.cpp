#include "gui/parts/save_pdf.h"

#include "gui/parts/file_dialogs.h"
#include "pdf_ops/split/output_names.h"

namespace lumora::gui {

void save_pdf(QWidget& window, EditorState& state, bool as_new, std::function<void()> started) {
    if (!state.tab()) return;
    const auto save = [&state, started](const std::filesystem::path& path) {
        state.save_document_to_path(path);
        started();
    };
    if (!as_new && !state.tab()->saved_path.empty()) return save(state.tab()->saved_path);
    const auto suggested = pdf_ops::build_default_save_name(state.tab()->source_path);
    choose_target(window, state, "Lưu PDF", suggested, "Tài liệu PDF", "pdf", save);
}

void save_selected_pages(QWidget& window, EditorState& state) {
    if (!state.tab()) return;
    const auto suggested = state.tab()->source_path.parent_path() / (state.tab()->title + "_tach_trang.pdf");
    choose_target(window, state, "Xuất trang đã chọn", suggested, "Tài liệu PDF", "pdf",
                  [&state](const std::filesystem::path& path) { state.save_selected_pages_to(path); });
}

}  // namespace lumora::gui
