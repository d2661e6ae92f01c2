#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/result.h"
#include "jobs/command_context.h"
#include "store/page_source.h"
#include "store/records.h"

// Writing recognised documents. The format is "docx" (or "word"), "xlsx" ("excel"), "json"
// or "txt", in any case; its extension takes the place of the one that the path has, so
// that "report.final" becomes "report.txt". All calls give the path written.
namespace lumora::command {

// The given pages, in their order.
[[nodiscard]] Result<std::filesystem::path> export_document(CommandContext& context, const Document& document,
                                                            std::span<const Page> pages,
                                                            std::string_view format,
                                                            const std::filesystem::path& path);

// All stored pages of a project, whatever their status.
[[nodiscard]] Result<std::filesystem::path> export_document_to_file(CommandContext& context,
                                                                    std::string_view project_id,
                                                                    std::string_view format,
                                                                    const std::filesystem::path& path);

// The pages whose recognition is done, and their number.
[[nodiscard]] Result<std::pair<std::filesystem::path, std::size_t>> export_current_document(
    CommandContext& context, const Document& document, std::string_view format,
    const std::filesystem::path& path);

// The pages that the user arranged, in that order, which may come from several files. Every
// place counts, also one whose page is not recognised yet and is left out.
[[nodiscard]] Result<std::pair<std::filesystem::path, std::size_t>> export_selected_pages(
    CommandContext& context, const Document& document, std::span<const PageSource> places,
    std::string_view format, const std::filesystem::path& path);

// A page to export with the project and the index that it is stored under: pictures of it
// are there, while the page itself is numbered by its place.
struct SelectedPage {
    Page page;
    std::string project_id;
    std::uint64_t stored_index = 0;
};

// Without places: all finished pages of the document.
[[nodiscard]] std::vector<SelectedPage> collect_selected_export_pages(const CommandContext& context,
                                                                      const Document& document,
                                                                      std::span<const PageSource> places);
[[nodiscard]] std::size_t count_selected_export_pages(const CommandContext& context, const Document& document,
                                                      std::span<const PageSource> places);

[[nodiscard]] std::vector<Page> collect_finished_pages(const CommandContext& context,
                                                       const Document& document);
[[nodiscard]] std::size_t count_finished_ocr_pages(const CommandContext& context, const Document& document);

}  // namespace lumora::command
