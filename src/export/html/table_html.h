#pragma once

#include <string>
#include <string_view>

#include "base/result.h"
#include "store/records.h"

// Tables as the clipboard carries them to other programs. Made from the cells, with their current
// texts. All fail for a table whose damaged numbers ask for millions of cells.
namespace lumora {

// A line feed becomes <br>.
[[nodiscard]] std::string escape_html_text(std::string_view text);

// Cells parted by tabs, every row ended by a line feed.
[[nodiscard]] Result<std::string> build_table_tsv(const Table& table);

// For spreadsheets: cells with their spans. Amounts are figures there, codes and dates stay text.
[[nodiscard]] Result<std::string> build_table_html(const Table& table);

// For word processors: with borders, a bold first row and numbers at the right.
[[nodiscard]] Result<std::string> build_table_word_html(const Table& table);

}  // namespace lumora
