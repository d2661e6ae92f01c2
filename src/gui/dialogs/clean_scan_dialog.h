#pragma once

#include <cstdint>

class QWidget;

namespace lumora::gui {

class Documents;
class EditorServices;

enum class ScanTool : std::uint8_t { Beautify, FrameA4 };

// Cleans scanned pages or puts them on other paper. Shows one of them before and after; applying it to
// many is one step to undo.
void open_clean_scan_dialog(QWidget& window, EditorServices& services, Documents& documents, ScanTool tool);

}  // namespace lumora::gui
