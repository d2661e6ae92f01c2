#include "export/json_export.h"

#include "base/file_write.h"
#include "store/record_json.h"

namespace lumora {

Result<> export_json(const Document& document, std::span<const Page> pages,
                     const std::filesystem::path& path) {
    Document whole = document;
    whole.pages.assign(pages.begin(), pages.end());
    return write_file_atomic(path, to_json(whole, JsonStyle::Indented));
}

}  // namespace lumora
