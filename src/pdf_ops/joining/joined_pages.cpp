#include "pdf_ops/joining/joined_pages.h"

#include <algorithm>
#include <qpdf/Pl_Function.hh>
#include <qpdf/QPDFWriter.hh>
#include <set>
#include <string>

#include "pdf_ops/joining/annotations.h"
#include "pdf_ops/joining/bookmarks.h"
#include "pdf_ops/joining/font_files.h"
#include "pdf_ops/joining/layers.h"
#include "pdf_ops/joining/lost_parts.h"

namespace lumora::pdf_ops {

Result<> JoinedPages::add_file(const std::filesystem::path& path, PageFitMode fit_mode) {
    const std::size_t pages = TRY(open_source(path))->pages().size();
    for (std::size_t i = 0; i < pages; ++i)
        slots_.push_back({.source = {path, i, true}, .fit_mode = fit_mode});
    return {};
}

Result<> JoinedPages::build() {
    TRY(check_page_count(slots_.size()));
    TRY(open_sources());
    for (std::size_t i = 0; i < slots_.size(); ++i) pages_.push_back(TRY(make_page(i)));
    copy_connections();
    TRY(draw_overlays());
    std::vector<QPDFObjectHandle> kids;
    QPDFObjectHandle tree = output_.getRoot().getKey("/Pages");
    for (PlacedPage& placed : pages_) {
        finish_contents(output_, placed);
        placed.page.replaceKey("/Parent", tree);
        kids.push_back(placed.page);
    }
    if (sources_.size() > 1) share_font_files(output_);
    tree.replaceKey("/Kids", QPDFObjectHandle::newArray(kids));
    tree.replaceKey("/Count", QPDFObjectHandle::newInteger(static_cast<long long>(kids.size())));
    return {};
}

void JoinedPages::leave_behind(const std::filesystem::path& path) {
    const auto source = open_source(path);
    if (source && std::ranges::find(sources_, *source) == sources_.end()) left_behind_.push_back(*source);
}

WrittenPdf JoinedPages::write(const WriteOutput& write) {
    constexpr std::size_t piece = 1 << 20;
    std::string waiting;
    Pl_Function pipeline("output", nullptr, [&](const unsigned char* bytes, std::size_t size) {
        waiting.append(reinterpret_cast<const char*>(bytes), size);
        if (waiting.size() < piece) return;
        write(waiting);
        waiting.clear();
    });
    QPDFWriter writer(output_);
    writer.setOutputPipeline(&pipeline);
    writer.forcePDFVersion("1.5");
    writer.setObjectStreamMode(qpdf_o_generate);
    writer.setDecodeLevel(qpdf_dl_none);  // what is packed stays so
    writer.write();
    write(waiting);
    left_behind_.insert(left_behind_.end(), sources_.begin(), sources_.end());
    return {pages_.size(), describe_lost_parts(left_behind_)};
}

Result<PlacedPage> JoinedPages::make_page(std::size_t index) {
    const PageSlot& slot = slots_[index];
    return copy_source_page(output_, *TRY(open_source(slot.source.path)), slot);
}

Result<SourcePdf*> JoinedPages::open_source(const std::filesystem::path& path) {
    std::unique_ptr<SourcePdf>& source = by_path_[path];
    if (!source) source = TRY(SourcePdf::open(path));
    return source.get();
}

Result<> JoinedPages::open_sources() {
    std::map<SourcePdf*, std::set<std::uint64_t>> used;
    for (const PageSlot& slot : slots_) {
        if (!slot.source.is_pdf_page) continue;
        SourcePdf* source = TRY(open_source(slot.source.path));
        if (!used.contains(source)) sources_.push_back(source);
        used[source].insert(slot.source.page_index);
    }
    for (const auto& [source, pages] : used)
        if (pages.size() < source->pages().size()) source->take_only_what_is_drawn();
    return {};
}

// What leads from page to page: possible only when all are there.
void JoinedPages::copy_connections() {
    const LinkTargets targets(pages_);
    FormFields form(output_);
    for (PlacedPage& placed : pages_)
        if (placed.source) copy_annotations(output_, placed, targets, form);
    form.finish();
    copy_bookmarks(output_, sources_, targets,
                   [this](const std::string& title) { return cover_title(title); });
    copy_layers(output_, sources_);
}

}  // namespace lumora::pdf_ops
