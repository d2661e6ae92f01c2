#pragma once

class QWidget;

namespace lumora::gui {

class Documents;
class EditorServices;

// Cuts the open document into several PDFs, at blank pages or where the user says.
void open_split_dialog(QWidget& window, EditorServices& services, Documents& documents);

}  // namespace lumora::gui
