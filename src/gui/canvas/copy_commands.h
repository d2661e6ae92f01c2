#pragma once

#include "layout/model/blocks.h"

// What the user takes out of the page through the clipboard, without what is covered. Each says what it
// did, or why not.
namespace lumora::gui {

class EditorState;
class PageCanvas;

void copy_open_text(EditorState& state);
void copy_open_picture(EditorState& state, const PageCanvas& canvas);  // of the open line or cell
void copy_page_picture(EditorState& state, const PageCanvas& canvas);

// `area`: page pixels; `what`: in the message.
void copy_picture_of(EditorState& state, const PageCanvas& canvas, const Box& area, const char* what);
void copy_text(EditorState& state, const std::string& text, const char* done);
void copy_page_as_word(EditorState& state);  // paragraphs and tables with their looks
void copy_paragraph(EditorState& state, const layout::ParagraphBlock& paragraph, int number);

// One table, or all when `table_id` is empty: for spreadsheets and word processors alike.
[[nodiscard]] Result<std::size_t> copy_tables(const Page& page, const std::string& table_id = {});
void copy_tables_of_page(EditorState& state, const Page& page, const std::string& table_id);

enum class TableCopy { Spreadsheet, WordProcessor, Text };
void copy_table(EditorState& state, const Table& table, std::size_t number, TableCopy how);

}  // namespace lumora::gui
