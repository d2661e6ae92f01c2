#pragma once

#include "gui/state/batch_session.h"

class QWidget;

namespace lumora::gui {

class DocumentFiles;
class Documents;
class EditorServices;

// Runs the same steps over many files, and keeps presets. A run goes on when the dialog is closed; opened
// again, it shows how far that is.
void open_batch_dialog(QWidget& window, EditorServices& services, Documents& documents, DocumentFiles& files,
                       BatchSession& batch);

}  // namespace lumora::gui
