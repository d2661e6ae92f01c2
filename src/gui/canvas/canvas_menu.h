#pragma once

#include <QPoint>

#include "gui/parts/command_actions.h"
#include "gui/state/history.h"

namespace lumora::gui {

class EditorState;
class PageCanvas;

class RegionReader;

// What can be done with the page, and with the line or table that the menu was asked for. `target`
// has a line, a table and its cell, both, or neither.
void open_canvas_menu(PageCanvas& canvas, EditorState& state, const CommandActions& actions,
                      RegionReader& regions, const EditFocus& target, QPoint place);

}  // namespace lumora::gui
