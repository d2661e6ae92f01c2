#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/image.h"
#include "base/result.h"
#include "layout/regions/layout_model.h"
#include "ocr/engine.h"
#include "postprocess/text_cleaner.h"
#include "store/records.h"
#include "table/cells/cell_ocr.h"
#include "table/model/slanet.h"

namespace lumora::command {

// What all pages of a run share. Any number of threads may use it at once.
struct RunTools {
    DocumentOptions options;
    float user_skew_angle = 0;
    CleanerPatterns cleaner_patterns;
    std::optional<layout::LayoutModel> layout_model;
    std::string layout_warning;  // why there is no layout model although one was asked for
    table::LazySlanetModel table_model;
};

// What one thread needs to recognise pages, one after the other.
struct PageReader {
    OneOcrEngine engine;
    table::CellOcrParallelState cells;
};

struct RecognizedPage {
    Page page;  // its status is "done"; `error` holds warnings
    RgbImage processed;
};

// Takes a page from its raw image to its finished record: prepared, read, with layout and
// tables. `rotation` is a turn that the user fixed, in clockwise degrees; without it the text
// may correct a page that was turned the wrong way. The error is ready to be kept as the
// page's own.
[[nodiscard]] Result<RecognizedPage> recognize_page(RunTools& tools, PageReader& reader, RgbImage raw,
                                                    std::uint64_t index, std::optional<int> rotation);

// What the reading of table cells works on.
struct TablePage {
    std::uint64_t index = 0;
    const RgbImage& processed;
    const RgbImage& oriented_raw;
    bool seal_removed = false;  // then the raw image still shows the seal
    std::span<const LayoutRegion> regions;
};

// Gives the cells of freshly found tables their lines and reads those that are still empty.
// In `lines` the lines of cells take the place of the page's lines that they are made of.
void read_table_cells(const TablePage& page, PageReader& reader, std::vector<Table>& tables,
                      std::vector<Line>& lines);

}  // namespace lumora::command
