#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <optional>

#include "base/text.h"
#include "command/export.h"
#include "command/open_source.h"
#include "table/cells/cell_lines.h"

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

SelectedPages collect_selected_export_pages(const CommandContext& context, const Document& document,
                                            std::span<const PageSource> places) {
    SelectedPages selected;
    const auto add = [&](Page page, PageOrigin origin) {
        selected.pages.push_back(std::move(page));
        selected.origins.push_back(std::move(origin));
    };
    if (places.empty())
        for (Page& page : collect_finished_pages(context, document)) {
            const std::uint64_t index = page.index;
            add(std::move(page), {document.doc_id, index, document.source_path});
        }

    // Finding the project of a file means reading it: once is enough.
    std::map<std::filesystem::path, std::optional<std::string>> projects;
    for (std::uint64_t place = 0; place < places.size(); ++place) {
        const auto& [path, index, is_pdf_page] = places[place];
        const auto [project, is_new] = projects.try_emplace(path);
        if (is_new) project->second = project_id_for_slot_source(*context.store, document, path);
        if (!project->second) continue;
        auto page = context.store->load_page(*project->second, index);
        if (!page || page->status != "done") continue;
        renumber(*page, place);
        add(std::move(*page), {*project->second, index, path});
    }
    return selected;
}

std::size_t count_selected_export_pages(const CommandContext& context, const Document& document,
                                        std::span<const PageSource> places) {
    return collect_selected_export_pages(context, document, places).pages.size();
}

Result<std::pair<std::filesystem::path, std::size_t>> export_selected_pages(
    CommandContext& context, const Document& document, std::span<const PageSource> places,
    std::string_view format, const std::filesystem::path& path, const ExportProgress& progress) {
    auto [pages, origins] = collect_selected_export_pages(context, document, places);
    if (pages.empty()) return fail("Chưa có trang OCR hoàn tất để xuất.");
    Document arranged = document;
    arranged.page_count = std::max(places.size(), pages.size());
    const std::size_t count = pages.size();
    return std::pair(
        TRY(export_document(context, arranged, std::move(pages), format, path, origins, progress)), count);
}

}  // namespace lumora::command
