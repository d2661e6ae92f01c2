#include "command/export.h"

#include "base/text.h"
#include "command/docx_sheets.h"
#include "command/open_source.h"
#include "export/docx/docx_file.h"
#include "export/json_export.h"
#include "export/text_export.h"
#include "export/xlsx_export.h"

namespace lumora::command {
namespace {

namespace fs = std::filesystem;

enum class StoredPages { All, Finished };

// Pages that cannot be loaded are left out.
std::vector<Page> collect_pages(const ProjectStore& store, const Document& document, StoredPages which) {
    std::vector<Page> pages;
    for (std::uint64_t i = 0; i < document.page_count; ++i)
        if (auto page = store.load_page(document.doc_id, i))
            if (which == StoredPages::All || page->status == "done") pages.push_back(std::move(*page));
    return pages;
}

Result<> export_docx(CommandContext& context, const Document& document, std::span<const Page> pages,
                     const fs::path& path) {
    const fs::path pages_folder = TRY(context.store->project_subdir(document.doc_id, "pages"));
    std::vector<docx::PageGeometry> sheets;  // without them the pages become A4
    if (is_pdf_source(document.source_path))
        sheets =
            classify_pages_for_docx(context.pdf, document.source_path, pages).value_or(std::move(sheets));
    return docx::write_docx_file(pages, sheets, docx::images_in_folder(pages, pages_folder), path);
}

}  // namespace

Result<fs::path> export_document(CommandContext& context, const Document& document,
                                 std::span<const Page> pages, std::string_view format, const fs::path& path) {
    const std::string word = to_lower(format);
    fs::path target = path;
    if (word == "txt") {
        TRY(export_plain_text(pages, target.replace_extension("txt")));
    } else if (word == "json") {
        TRY(export_json(document, pages, target.replace_extension("json")));
    } else if (word == "xlsx" || word == "excel") {
        TRY(export_xlsx(pages, target.replace_extension("xlsx")));
    } else if (word == "docx" || word == "word") {
        TRY(export_docx(context, document, pages, target.replace_extension("docx")));
    } else {
        return fail("Định dạng xuất không được hỗ trợ: " + std::string(format));
    }
    return target;
}

Result<fs::path> export_document_to_file(CommandContext& context, std::string_view project_id,
                                         std::string_view format, const fs::path& path) {
    const Document document = TRY(context.store->load_document(project_id));
    return export_document(context, document, collect_pages(*context.store, document, StoredPages::All),
                           format, path);
}

Result<std::pair<fs::path, std::size_t>> export_current_document(CommandContext& context,
                                                                 const Document& document,
                                                                 std::string_view format,
                                                                 const fs::path& path) {
    const std::vector<Page> pages = collect_finished_pages(context, document);
    if (pages.empty()) return fail("Chưa có trang OCR hoàn tất để xuất.");
    return std::pair(TRY(export_document(context, document, pages, format, path)), pages.size());
}

std::vector<Page> collect_finished_pages(const CommandContext& context, const Document& document) {
    return collect_pages(*context.store, document, StoredPages::Finished);
}

std::size_t count_finished_ocr_pages(const CommandContext& context, const Document& document) {
    std::size_t count = 0;
    for (std::uint64_t i = 0; i < document.page_count; ++i) {
        const auto summary = context.store->load_page_summary(document.doc_id, i);
        count += summary && summary->status == "done";
    }
    return count;
}

}  // namespace lumora::command
