#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <optional>

#include "base/text.h"
#include "command/export.h"
#include "command/shared_engine.h"
#include "table/cell_lines.h"

namespace lumora::command {
namespace {

// Gives the page the number of its new place. Lines belong to cells by ids that begin with
// the page's number, so the cells take over their texts before that changes.
void renumber(Page& page, std::uint64_t index) {
    if (page.index == index) return;
    for (Table& table : page.tables)
        for (TableCell& cell : table.cells)
            if (std::string text =
                    table::compose_cell_text_from_lines(page.index, table.id, cell, page.lines);
                !text.empty())
                cell.text = std::move(text);
    const std::string old_prefix = fmt::format("p{}-", page.index);
    for (Line& line : page.lines)
        if (line.id.starts_with(old_prefix))
            line.id.replace(0, old_prefix.size(), fmt::format("p{}-", index));
    page.index = index;
}

}  // namespace

std::vector<SelectedPage> collect_selected_export_pages(const CommandContext& context,
                                                        const Document& document,
                                                        std::span<const PageSource> places) {
    std::vector<SelectedPage> selected;
    if (places.empty())
        for (const Page& page : collect_finished_pages(context, document))
            selected.push_back({page, document.doc_id, page.index});

    // Finding the project of a file means reading it: once is enough.
    std::map<std::filesystem::path, std::optional<std::string>> projects;
    for (std::uint64_t place = 0; place < places.size(); ++place) {
        const auto [known, is_new] = projects.try_emplace(places[place].path);
        if (is_new) known->second = project_id_for_slot_source(*context.store, document, places[place].path);
        if (!known->second) continue;
        auto page = context.store->load_page(*known->second, places[place].page_index);
        if (!page || page->status != "done") continue;
        renumber(*page, place);
        selected.push_back({std::move(*page), *known->second, places[place].page_index});
    }
    return selected;
}

std::size_t count_selected_export_pages(const CommandContext& context, const Document& document,
                                        std::span<const PageSource> places) {
    return collect_selected_export_pages(context, document, places).size();
}

Result<std::pair<std::filesystem::path, std::size_t>> export_selected_pages(
    CommandContext& context, const Document& document, std::span<const PageSource> places,
    std::string_view format, const std::filesystem::path& path) {
    std::vector<Page> pages;
    for (SelectedPage& selected : collect_selected_export_pages(context, document, places))
        pages.push_back(std::move(selected.page));
    if (pages.empty()) return fail("Chưa có trang OCR hoàn tất để xuất.");
    Document arranged = document;
    arranged.page_count = std::max(places.size(), pages.size());
    return std::pair(TRY(export_document(context, arranged, pages, format, path)), pages.size());
}

}  // namespace lumora::command
