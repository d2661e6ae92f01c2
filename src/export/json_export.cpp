#include "export/json_export.h"

#include "base/file_write.h"
#include "export/column_order.h"
#include "store/record_json.h"

namespace lumora {

Result<> export_json(const Document& document, std::span<const Page> pages,
                     const std::filesystem::path& path) {
    Document whole = document;
    whole.pages.assign(pages.begin(), pages.end());
    for (std::size_t i = 0; i < pages.size(); ++i) {
        std::vector<Line>& lines = whole.pages[i].lines;
        lines.clear();
        for (const Line* line : lines_by_columns(pages[i])) lines.push_back(*line);
    }
    return write_file_atomic(path, to_json(whole, JsonStyle::Indented));
}

}  // namespace lumora
