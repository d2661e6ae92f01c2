#include "export/json_export.h"

#include <string>
#include <string_view>

#include "base/file_write.h"
#include "document/reading_order.h"
#include "store/record_json.h"

namespace lumora {

namespace {

// Moves what begins a line of its own further in.
std::string indented(std::string_view json, std::size_t by) {
    std::string result(by, ' ');
    for (const char c : json) {
        result += c;
        if (c == '\n') result.append(by, ' ');
    }
    return result;
}

}  // namespace

Result<> export_json(const Document& document, std::span<const Page> pages, const std::filesystem::path& path,
                     const ExportProgress& progress) {
    // Page by page: the text of a long document takes seconds.
    Document empty = document;
    empty.pages.clear();
    std::string json = to_json(empty, JsonStyle::Indented);
    constexpr std::string_view no_pages = "\"pages\": []";
    const std::size_t place = json.rfind(no_pages) + no_pages.size() - 1;
    std::string inner;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        if (progress) TRY(progress(i));
        Page page = pages[i];
        page.lines.clear();
        for (const Line* line : document::lines_in_reading_order(pages[i])) page.lines.push_back(*line);
        inner += (i > 0 ? ",\n" : "\n") + indented(to_json(page, JsonStyle::Indented), 4);
    }
    if (!pages.empty()) inner += "\n  ";
    if (progress) TRY(progress(pages.size()));
    return write_file_atomic(path, json.insert(place, inner));
}

}  // namespace lumora
