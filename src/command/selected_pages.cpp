#include <algorithm>

#include "command/covered_text.h"
#include "command/export.h"
#include "command/recognized_sources.h"

namespace lumora::command {
namespace {

// Fails only when `progress` does.
Result<SelectedPages> collect(CommandContext& context, const Document& document,
                              std::span<const PageSlot> places, const ExportProgress& progress) {
    SelectedPages selected;
    const auto add = [&](Page page, PageOrigin origin) {
        selected.pages.push_back(std::move(page));
        selected.origins.push_back(std::move(origin));
    };
    if (places.empty())
        for (Page& page : collect_finished_pages(context, document)) {
            const std::uint64_t index = page.index;
            add(std::move(page), {document.doc_id, index, document.source_path, {}});
        }

    RecognizedSources sources(*context.store, document);
    for (std::uint64_t place = 0; place < places.size(); ++place) {
        if (progress) TRY(progress(place));
        if (auto found = sources.find(places[place].source, place)) {
            const PageSource& source = places[place].source;
            auto covered = find_covered_areas(context, found->project_id, places[place], found->page);
            leave_out_covered_text(found->page, covered);
            add(std::move(found->page),
                {std::move(found->project_id), source.page_index, source.path, std::move(covered)});
        }
    }
    return selected;
}

}  // namespace

SelectedPages collect_selected_export_pages(CommandContext& context, const Document& document,
                                            std::span<const PageSlot> places) {
    return *collect(context, document, places, {});
}

Result<std::pair<std::filesystem::path, std::size_t>> export_selected_pages(
    CommandContext& context, const Document& document, std::span<const PageSlot> places,
    std::string_view format, const std::filesystem::path& path, const ExportProgress& progress) {
    auto [pages, origins] = TRY(collect(context, document, places, progress));
    if (pages.empty()) return fail("Chưa có trang OCR hoàn tất để xuất.");
    Document arranged = document;
    arranged.page_count = std::max(places.size(), pages.size());
    const std::size_t count = pages.size();
    return std::pair(
        TRY(export_document(context, arranged, std::move(pages), format, path, origins, progress)), count);
}

}  // namespace lumora::command
