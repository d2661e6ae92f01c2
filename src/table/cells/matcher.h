#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "store/records.h"

namespace lumora::table {

[[nodiscard]] bool has_text(const Table& table);

// What each cell (in the order of `cells`) receives of the lines, in reading order. A line inside one
// cell goes there whole; one that runs across several is cut by its words, each piece with
// the records of its own words. A line that the user edited is never cut: its word records
// show the old text.
[[nodiscard]] std::vector<std::vector<Line>> distribute_lines(std::span<const TableCell> cells,
                                                              std::span<const Line> lines);

// Fills text, auto_text and score of every cell that receives something.
void match_lines_to_table_cells(Table& table, std::span<const Line> lines);

// The same for cells without text alone, such as those of rows that were added when their rules were found:
// their lines would be neither in the table nor beside it.
void fill_blank_cells(Table& table, std::span<const Line> lines);

// The parts of page lines that fill the cells of a table, as lines of these cells: kind
// CellPrint, ids "p{page}-t{table id}-c{cell id}-l{number}".
[[nodiscard]] std::vector<Line> make_cell_lines(std::uint64_t page_index, const Table& table,
                                                std::span<const Line> lines);

// Empties the cells that a word reaches into from the next one: what is left of rules joined their texts, so
// that they are better read in the picture.
void clear_joined_cells(Table& table, std::span<const Line> lines);

// Removes what was read as text but is a rule between cells: dots and dashes, or a thin "1" at a cell's side.
void drop_rests_of_rules(std::vector<Line>& lines, std::span<const Table> tables);

// Removes the lines that such cell lines stand for: those of which a cell with text received
// something.
void drop_lines_in_filled_cells(std::vector<Line>& lines, std::span<const Table> tables);

}  // namespace lumora::table
