#pragma once

#include <functional>

class QWidget;

namespace lumora::gui {

class Documents;
class EditorServices;
class FileWriting;

// Writes the pages as the user arranged them. The first time, and for a new copy, it asks where.
// `started` runs when the writing begins, not when the user thinks better of it.
void save_pdf(
    QWidget& window, EditorServices& services, Documents& documents, FileWriting& writing, bool as_new,
    std::function<void()> started = [] {});
void save_selected_pages(QWidget& window, Documents& documents, FileWriting& writing);

}  // namespace lumora::gui
