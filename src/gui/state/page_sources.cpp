#include "gui/state/page_sources.h"

#include <utility>

#include "base/log.h"
#include "command/open_source.h"

namespace lumora::gui {

Result<OpenedSource> load_source_file(CommandContext& context, const std::filesystem::path& path,
                                      const std::set<std::string>& open_projects) {
    SourceFile source{TRY(command::open_document_source(context, path)), {}, {}};
    const std::string& project = source.document.doc_id;
    auto recovered = open_projects.contains(project) ? Result<std::optional<UnsavedEdit>>()
                                                     : recover_unsaved_edit(*context.store, project);
    if (!recovered) log(LogLevel::Warn, "lumora_ocr::gui", recovered.error().with_causes());
    const Document& document = source.document;
    source.summaries.reserve(document.page_count);
    for (std::uint64_t page = 0; page < document.page_count; ++page)
        source.summaries.push_back(
            context.store->load_page_summary(document.doc_id, page).value_or(PageSummary{}));
    if (command::is_pdf_source(document.source_path))
        if (auto pdf = context.pdf.classify_pdf_content(document.source_path)) source.pdf = std::move(*pdf);
    return OpenedSource{std::move(source), recovered.value_or(std::nullopt)};
}

std::filesystem::path PageSources::add(SourceFile source) {
    std::filesystem::path path = source.document.source_path;
    files_.insert_or_assign(path, std::move(source));
    return path;
}

std::set<std::string> PageSources::project_ids() const {
    std::set<std::string> ids;
    for (const auto& [path, file] : files_) ids.insert(file.document.doc_id);
    return ids;
}

const SourceFile* PageSources::find(const std::filesystem::path& path) const {
    const auto file = files_.find(path);
    return file == files_.end() ? nullptr : &file->second;
}

std::optional<PageRef> PageSources::page_ref(const PageSlot& slot) const {
    const SourceFile* file = find(slot.source.path);
    if (!file || slot.source.page_index >= file->document.page_count) return std::nullopt;
    return PageRef{file->document.doc_id, slot.source.page_index};
}

const PageSummary* PageSources::summary(const PageSlot& slot) const {
    const SourceFile* file = find(slot.source.path);
    const std::uint64_t page = slot.source.page_index;
    return file && page < file->summaries.size() ? &file->summaries[page] : nullptr;
}

bool PageSources::refresh(const ProjectStore& store, const PageRef& page) {
    PageSummary now = store.load_page_summary(page.project_id, page.index).value_or(PageSummary{});
    bool changed = false;
    for (auto& [path, file] : files_) {  // copies of a file share a project
        if (file.document.doc_id != page.project_id || page.index >= file.summaries.size()) continue;
        changed |= file.summaries[page.index] != now;
        file.summaries[page.index] = now;
    }
    return changed;
}

}  // namespace lumora::gui
