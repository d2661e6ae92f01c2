#pragma once

class QWidget;

namespace lumora::gui {

class Documents;
class EditorServices;

// Watermark and page numbers of the open document, shown on a page as they will be written.
void open_watermark_dialog(QWidget& window, EditorServices& services, Documents& documents);

}  // namespace lumora::gui
