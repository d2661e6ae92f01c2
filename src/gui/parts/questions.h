#pragma once

#include <QString>
#include <functional>
#include <vector>

class QWidget;

namespace lumora::gui {

class EditorServices;
class EditorState;

struct Choice {
    QString text;
    std::function<void()> then;  // may be empty
    bool loses = false;          // something that can't be brought back
};

// Asks without stopping the program. The first choice that loses nothing is that of the Enter key, the
// last one that of Esc and of closing the question.
void ask(QWidget& window, const QString& title, const QString& text, std::vector<Choice> choices);

// Changes of the pages live in the editor only until a PDF is written. `go_on` runs when they are
// saved or not wanted.
void ask_about_changes(QWidget& window, EditorState& state, std::size_t tab, std::function<void()> go_on);

// Says that recognition can't run, and checks again when the user has mended that.
void tell_ocr_unavailable(QWidget& window, EditorServices& services);

void close_tab_with_question(QWidget& window, EditorState& state, std::size_t tab);

}  // namespace lumora::gui
