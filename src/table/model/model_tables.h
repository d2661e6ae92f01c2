#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/image.h"
#include "store/records.h"
#include "table/model/slanet.h"

namespace lumora::table {

// Adds the tables that the model sees in the page's table regions that are still free. A page
// without any regions and tables is shown to the model whole. The model is loaded only when
// there is something to show; trouble with it costs its tables and a warning.
void add_model_tables(LazySlanetModel& model, const RgbImage& image, std::uint64_t page_index,
                      std::span<const Line> lines, std::span<const LayoutRegion> regions,
                      std::vector<Table>& found);

// Whether a grid that the model saw is a table of data: enough cells with text, in lines
// that stand apart.
[[nodiscard]] bool accept_slanet_table(const Table& table, std::span<const Line> lines,
                                       std::span<const LayoutRegion> regions);

}  // namespace lumora::table
