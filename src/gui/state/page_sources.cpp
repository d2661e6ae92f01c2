#include "gui/state/page_sources.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "command/open_source.h"

namespace lumora::gui {

namespace {

Result<OpenedSource> load_file(CommandContext& context, const std::filesystem::path& path,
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
    return OpenedSource{std::move(source), recovered.value_or(std::nullopt), {}, {}};
}

// Files may be gone since, or have fewer pages.
void remove_lost_pages(Arrangement& content, const std::vector<const Document*>& sources) {
    PageList pages = *content.pages;
    std::erase_if(pages, [&](const SlotPointer& page) {
        return std::ranges::none_of(sources, [&](const Document* source) {
            return source->source_path == page->source.path && page->source.page_index < source->page_count;
        });
    });
    content.pages = std::make_shared<const PageList>(std::move(pages));
}

}  // namespace

Result<OpenedSource> load_source_file(CommandContext& context, const std::filesystem::path& path,
                                      const std::set<std::string>& open_projects) {
    OpenedSource opened = TRY(load_file(context, path, open_projects));
    const Document& document = opened.file.document;
    if (open_projects.contains(document.doc_id)) return opened;
    opened.unsaved = read_unsaved_pages(*context.store, document.doc_id);
    if (!opened.unsaved) return opened;
    std::set<std::filesystem::path> others;
    for (const SlotPointer& page : *opened.unsaved->content.pages) others.insert(page->source.path);
    others.erase(document.source_path);
    for (const std::filesystem::path& other : others)
        if (auto source = load_file(context, other, open_projects))
            opened.others.push_back(std::move(source->file));
    std::vector<const Document*> sources{&document};
    for (const SourceFile& other : opened.others) sources.push_back(&other.document);
    remove_lost_pages(opened.unsaved->content, sources);
    if (opened.unsaved->content.pages->empty()) opened.unsaved.reset();
    return opened;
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
