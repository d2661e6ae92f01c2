#include "gui/dialogs/add_dialogs.h"

#include "gui/dialogs/blank_pages_dialog.h"
#include "gui/dialogs/clean_scan_dialog.h"
#include "gui/dialogs/compress_dialog.h"
#include "gui/dialogs/personal_data_dialog.h"
#include "gui/dialogs/watermark_dialog.h"

namespace lumora::gui {

void add_dialogs(QWidget& window, EditorState& state, [[maybe_unused]] PageOverlays& overlays,
                 CommandActions& actions) {
    actions.on(Command::BlankPageScan, [&] { open_blank_pages_dialog(window, state); });
    actions.on(Command::BeautifyScan, [&] { open_clean_scan_dialog(window, state, ScanTool::Beautify); });
    actions.on(Command::FrameA4, [&] { open_clean_scan_dialog(window, state, ScanTool::FrameA4); });
    actions.on(Command::CompressPdf, [&] { open_compress_dialog(window, state); });
    actions.on(Command::AutoRedact, [&] { cover_personal_data(window, state); });
    actions.on(Command::ChooseRedactionItems, [&] { open_personal_data_dialog(window, state); });
    actions.on(Command::WatermarkAndPageNumbers, [&] { open_watermark_dialog(window, state); });
}

}  // namespace lumora::gui
