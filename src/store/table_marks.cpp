#include "store/table_marks.h"

#include <fmt/format.h>

#include <utility>

namespace lumora {
namespace {

// In the order in which they are looked for.
constexpr std::pair<TableFrame, std::string_view> attributes[] = {
    {TableFrame::Box, " data-frame=\"box\""},
    {TableFrame::HalfBordered, " data-frame=\"half-bordered\""},
    {TableFrame::Borderless, " data-frame=\"borderless\""},
};

constexpr std::string_view tag = "<table";

}  // namespace

std::string html_of_cells(const Table& table) {
    std::string html = "<table>";
    auto cell = table.cells.begin();
    for (std::uint64_t row = 0; row < table.rows; ++row) {
        html += "<tr>";
        for (; cell != table.cells.end() && cell->row_idx == row; ++cell) {
            html += "<td";
            const bool names_both = table.source == TableSource::Ruled && cell->row_span + cell->col_span > 2;
            if (names_both || cell->row_span > 1) html += fmt::format(" rowspan=\"{}\"", cell->row_span);
            if (names_both || cell->col_span > 1) html += fmt::format(" colspan=\"{}\"", cell->col_span);
            html += "></td>";
        }
        html += "</tr>";
    }
    return html + "</table>";
}

std::string stored_table_html(const Table& table) {
    std::string html = table.html;
    for (const auto& [frame, attribute] : attributes) {
        if (frame != table.frame || html.contains("data-frame=")) continue;
        if (!html.starts_with(tag)) html = "<table>" + html + "</table>";
        html.insert(tag.size(), attribute);
    }
    return html;
}

void read_table_marks(Table& table) {
    table.source = table.id.contains("-tbl-bdless-")        ? TableSource::Unruled
                   : table.id.contains("-slanet-")          ? TableSource::Model
                   : table.id.starts_with(user_table_start) ? TableSource::User
                                                            : TableSource::Ruled;
    for (const auto& [frame, attribute] : attributes) {
        const std::size_t at = table.html.find(attribute);
        if (at == table.html.npos) continue;
        table.frame = frame;
        // Elsewhere it stays, so that stored files come out as they were.
        if (at == tag.size() && table.html.starts_with(tag)) table.html.erase(at, attribute.size());
        return;
    }
}

}  // namespace lumora
