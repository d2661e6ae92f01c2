#include "platform/own_results.h"

#include <fmt/format.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include <algorithm>
#include <array>

#include "base/text.h"

namespace lumora {
namespace {

namespace fs = std::filesystem;

constexpr const char* note_name = "user.lumora.origin";

// Other after each change of the file. Empty when there is no such file.
std::string state_of(const fs::path& file) {
    struct stat status {};
    if (lstat(file.c_str(), &status) != 0 || !S_ISREG(status.st_mode)) return {};
    return fmt::format("{} {}.{:09} ", status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec);
}

// The origin itself may be long, and names other files of the user.
std::string note_of(const fs::path& file, std::string_view origin) {
    return state_of(file) + fmt::format("{:x}", std::hash<std::string_view>()(origin));
}

std::string read_note(const fs::path& file) {
    std::array<char, 256> note;
    const ssize_t size = lgetxattr(file.c_str(), note_name, note.data(), note.size());
    return size > 0 ? std::string(note.data(), static_cast<std::size_t>(size)) : std::string();
}

bool is_there(const fs::path& path) {
    std::error_code ignored;
    return fs::exists(fs::symlink_status(path, ignored));
}

}  // namespace

void note_origin(const fs::path& file, std::string_view origin) {
    const std::string note = note_of(file, origin);
    (void)lsetxattr(file.c_str(), note_name, note.data(), note.size(), 0);
}

bool is_made_from(const fs::path& file, std::string_view origin) {
    return read_note(file) == note_of(file, origin);
}

bool is_own_result(const fs::path& file) {
    const std::string state = state_of(file);
    return !state.empty() && read_note(file).starts_with(state);
}

Result<OwnResults> OwnResults::create(const fs::path& folder, std::string base_name) {
    const std::string failure = "Không thể ghi vào thư mục " + folder.string();
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return fail(failure, system_error(error.value()));
    auto staging = TemporaryFolder::create(folder, ".lumora-results-");
    if (!staging) return fail(failure, staging.error());
    return OwnResults(folder, std::move(base_name), std::move(*staging));
}

// The base name is cut where the file name would be too long.
std::string OwnResults::name_of(const NameOf& name, int number) const {
    constexpr std::size_t max_name_bytes = 255;
    const std::string behind = number == 1 ? "" : fmt::format("_{}", number);
    const std::string whole = name(base_name_ + behind);
    if (whole.size() <= max_name_bytes) return whole;
    const std::size_t excess = std::min(whole.size() - max_name_bytes, base_name_.size());
    return name(std::string(cut_to_bytes(base_name_, base_name_.size() - excess)) + behind);
}

fs::path OwnResults::place(const NameOf& name) const {
    return staging() / name_of(name, 1);
}

void OwnResults::add(fs::path staged, NameOf name) {
    results_.push_back({std::move(staged), std::move(name)});
}

void OwnResults::add(fs::path staged, std::string ending) {
    add(std::move(staged), [ending = std::move(ending)](const std::string& name) { return name + ending; });
}

Error name_path(Error error, const fs::path& used, const fs::path& known) {
    const auto rename = [&](std::string& text) {
        if (const std::size_t at = text.find(used.native()); at != text.npos)
            text.replace(at, used.native().size(), known.native());
    };
    rename(error.message);
    std::ranges::for_each(error.causes, rename);
    return error;
}

Error OwnResults::explain(Error error) const {
    return name_path(std::move(error), staging(), folder_);
}

std::vector<FileMove> OwnResults::moves(int number) const {
    std::vector<FileMove> moves;
    for (const Staged& result : results_)
        moves.push_back({result.path, folder_ / name_of(result.name, number)});
    return moves;
}

Result<OwnResults::Published> OwnResults::publish(std::string_view origin) {
    for (const Staged& result : results_) note_origin(result.path, origin);
    const auto is_own = [&](const fs::path& path) { return is_made_from(path, origin); };
    const auto is_taken = [&](const FileMove& move) { return is_there(move.to) && !is_own(move.to); };
    std::size_t renamed = 0;  // the first result whose own name is taken
    for (int number = 1;; ++number) {
        const std::vector<FileMove> moves = this->moves(number);
        const auto are_free = [&] {
            const auto taken = std::ranges::find_if(moves, is_taken);
            if (number == 1) renamed = static_cast<std::size_t>(taken - moves.begin());
            return taken == moves.end();
        };
        if (!are_free()) continue;
        if (auto moved = move_together(moves, is_own); !moved) {
            if (!are_free()) continue;  // since this moment
            return std::unexpected(std::move(moved).error());
        }
        Published published;
        for (const FileMove& move : moves) published.paths.push_back(move.to);
        if (number > 1)
            published.note =
                fmt::format("Đã có tệp khác mang tên \"{}\"; kết quả này mang tên \"{}\"",
                            name_of(results_[renamed].name, 1), moves[renamed].to.filename().string());
        results_.clear();
        return published;
    }
}

}  // namespace lumora
