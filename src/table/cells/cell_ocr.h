#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/image.h"
#include "ocr/engine.h"
#include "store/records.h"

// Reads the cells of a table once more, each cut out of the page on its own.
//
// A cell in which something was read gets its text, auto_text and score; every other one
// keeps what it had. The lines come back as well, in page pixels, with ids that name their
// cell ("p{page}-t{table id}-c{cell id}-{n}") and the kind "cell_print".
namespace lumora::table {

// One run of work on tables keeps one of these.
struct CellOcrParallelState {
    // Whether a large table may take a second core. Switch it off where several pages are
    // read side by side: they use all cores already.
    bool parallel_enabled;
    std::optional<OneOcrEngine> second_engine;  // made by the first large table

    CellOcrParallelState();  // on when the machine has at least four processors
};

[[nodiscard]] std::vector<Line> ocr_table_cells(std::string_view table_id, std::span<TableCell> cells,
                                                const RgbImage& page_image, OneOcrEngine& engine,
                                                std::uint64_t page_index);

// The same for a whole table; one of 64 cells or more is read in two halves at once.
[[nodiscard]] std::vector<Line> ocr_table_cells_parallel(CellOcrParallelState& state, Table& table,
                                                         const RgbImage& page_image, OneOcrEngine& engine,
                                                         std::uint64_t page_index);

// Reads the cells without text only.
[[nodiscard]] std::vector<Line> gather_cell_ocr_lines(Table& table, const RgbImage& page_image,
                                                      OneOcrEngine& engine, std::uint64_t page_index);

}  // namespace lumora::table
