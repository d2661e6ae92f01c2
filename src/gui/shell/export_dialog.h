#pragma once

#include <QDialog>

#include "gui/parts/command_actions.h"

namespace lumora::gui {

class Documents;
class FileWriting;

// Asks for a format, then for a file, and has the recognised pages written there.
void open_export_dialog(QWidget& window, Documents& documents, FileWriting& writing,
                        const CommandActions& actions);

}  // namespace lumora::gui
