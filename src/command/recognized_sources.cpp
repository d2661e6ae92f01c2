#include "command/recognized_sources.h"

#include <fmt/format.h>

#include <memory>

#include "command/covered_text.h"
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

std::optional<RecognizedSources::Found> RecognizedSources::find(const PageSource& source,
                                                                std::uint64_t place) {
    const auto [project, is_new] = projects_.try_emplace(source.path);
    if (is_new) project->second = project_id_for_slot_source(store_, document_, source.path);
    if (!project->second) return std::nullopt;
    auto page = store_.load_page(*project->second, source.page_index);
    if (!page || page->status != PageStatus::Done) return std::nullopt;
    renumber(*page, place);
    return Found{std::move(*page), *project->second};
}

pdf_ops::FindReading find_stored_readings(const CommandContext& context) {
    struct Sources {
        explicit Sources(const ProjectStore& store) : of_files(store, none_open) {}
        Document none_open;
        RecognizedSources of_files;
    };
    const auto sources = std::make_shared<Sources>(*context.store);
    return [&context, sources](const PageSource& source) -> std::optional<pdf_ops::StoredReading> {
        auto found = sources->of_files.find(source, source.page_index);
        if (!found) return std::nullopt;
        const auto photograph = photograph_size(context, found->project_id, source.page_index, found->page);
        return pdf_ops::StoredReading{std::move(found->page), photograph};
    };
}

}  // namespace lumora::command
