#include "command/kept_source.h"

#include <fmt/format.h>

#include "base/file_write.h"
#include "command/open_source.h"
#include "platform/files.h"

namespace lumora::command {
namespace {

namespace fs = std::filesystem;

constexpr const char* copy_folder = "source";

std::optional<fs::path> find_copy(const ProjectStore& store, const Document& document) {
    const auto folder = store.project_subdir(document.doc_id, copy_folder);
    if (!folder) return std::nullopt;
    // Copies of a file elsewhere may be called ".PDF".
    std::error_code error;
    for (fs::directory_iterator files(*folder, error); !error && files != fs::directory_iterator();
         files.increment(error))
        if (files->path().stem() == fs::path(document.source_path).stem()) return files->path();
    return std::nullopt;
}

Result<> check_content(const fs::path& path, const Document& document) {
    if (document.source_hash.empty()) return {};
    const auto hash = hash_source(path, is_pdf_source(document.source_path));
    if (!hash) return std::unexpected(hash.error());
    if (*hash == document.source_hash) return {};
    Error error(fmt::format("Tệp gốc “{}” đã thay đổi từ khi mở. Hãy đóng rồi mở lại tệp này.",
                            fs::path(document.source_path).filename().string()));
    error.invalid_content = true;
    return std::unexpected(std::move(error));
}

}  // namespace

Result<fs::path> keep_source(const ProjectStore& store, const Document& document) {
    if (auto copy = find_copy(store, document)) return *std::move(copy);
    const fs::path source = document.source_path;
    std::error_code error;
    const std::uint64_t size = fs::file_size(source, error);
    if (!error && size > max_image_file_bytes) return source;
    const fs::path folder = TRY(store.project_subdir(document.doc_id, copy_folder));
    fs::create_directories(folder, error);
    if (error) return fail("Không thể lưu " + folder.string(), system_error(error.value()));
    const fs::path copy = folder / source.filename();
    const auto fill = [&](const fs::path& temporary) -> Result<> {
        std::error_code failed;
        fs::copy_file(source, temporary, fs::copy_options::overwrite_existing, failed);
        if (failed) return fail("Không thể lưu " + copy.string(), system_error(failed.value()));
        return check_content(temporary, document);
    };
    TRY(write_file_atomic(copy, fill, Durability::Cached));
    return copy;
}

Result<fs::path> find_source(const ProjectStore& store, const Document& document) {
    if (auto copy = find_copy(store, document)) return *std::move(copy);
    fs::path source = document.source_path;
    // Whoever reads a file that has gone says so.
    if (const auto same = check_content(source, document); !same && same.error().invalid_content)
        return std::unexpected(same.error());
    return source;
}

std::optional<std::string> project_of_kept_source(const ProjectStore& store, const fs::path& path) {
    const fs::path folder = path.parent_path(), project = folder.parent_path();
    if (folder.filename() != copy_folder || project.parent_path() != store.root()) return std::nullopt;
    return project.filename().string();
}

void forget_source(const ProjectStore& store, const std::string& project_id) {
    std::error_code ignored;
    if (const auto folder = store.project_subdir(project_id, copy_folder)) fs::remove_all(*folder, ignored);
}

}  // namespace lumora::command
