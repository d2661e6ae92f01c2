#include "command/export_name.h"

#include <fmt/format.h>

#include "base/file_write.h"
#include "platform/files.h"
#include "store/json.h"

namespace lumora::command {
namespace {

constexpr std::uint64_t max_json_bytes = 32 * mebibyte;

// Name → project and source. Empty when the list is missing or damaged.
Json read_names(const std::filesystem::path& path) {
    auto file = open_regular_file_limited(path, max_json_bytes);
    const auto text = file ? read_file(std::move(*file), max_json_bytes) : std::unexpected(file.error());
    const auto names =
        text ? read_json(*text, [](const Json& json) { return json; }) : std::unexpected(text.error());
    return names && names->is_object() ? *names : Json::object();
}

std::string text_at(const Json& owner, const char* key) {
    const auto value = owner.is_object() ? owner.find(key) : owner.end();
    return owner.is_object() && value != owner.end() && value->is_string() ? value->get<std::string>() : "";
}

}  // namespace

Result<std::string> claim_export_name(const ProjectStore& store, const Document& document,
                                      std::string_view name) {
    const std::filesystem::path list = store.root() / "export-names.json";
    // Should another program never let go, then the names are right all the same unless it claims
    // one at this very moment.
    const auto lock = lock_file(store.root() / "export-names.lock");
    Json names = read_names(list);
    const Json own{{"project", document.doc_id}, {"source", document.source_path}};
    const auto is_free = [&](const Json& owner) {
        const std::string project = text_at(owner, "project");
        if (project == document.doc_id || text_at(owner, "source") == document.source_path) return true;
        const auto other = store.load_document(project);
        return !other && other.error().is_not_found();
    };
    std::string candidate(name);
    for (int number = 2; names.contains(candidate) && !is_free(names[candidate]); ++number)
        candidate = fmt::format("{} ({})", name, number);
    if (names.contains(candidate) && names[candidate] == own) return candidate;
    names[candidate] = own;
    TRY(write_file_atomic(list, dump_json(names, 2)));
    return candidate;
}

}  // namespace lumora::command
