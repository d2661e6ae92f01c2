#pragma once

#include "gui/parts/command_actions.h"
#include "gui/state/page_overlays.h"

namespace lumora::gui {

class EditorState;

// Gives the commands that open a dialog of this folder something to do.
void add_dialogs(QWidget& window, EditorState& state, PageOverlays& overlays, CommandActions& actions);

}  // namespace lumora::gui
