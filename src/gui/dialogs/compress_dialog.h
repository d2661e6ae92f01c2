#pragma once

class QWidget;

namespace lumora::gui {

class Documents;
class EditorServices;

// Makes the open document smaller: first one page on trial, before and after side by side, then all of
// it, saved as a copy. `below_5mb`: the aim that is set at first.
void open_compress_dialog(QWidget& window, EditorServices& services, Documents& documents, bool below_5mb);

}  // namespace lumora::gui
