#pragma once

class QWidget;

namespace lumora::gui {

class Documents;
class EditorServices;

// Looks for blank pages in the open document, shows what was found and deletes what the user ticks.
void open_blank_pages_dialog(QWidget& window, EditorServices& services, Documents& documents);

}  // namespace lumora::gui
