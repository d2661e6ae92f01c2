#include "updater/installation.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <spawn.h>
#include <stdio.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "base/file_write.h"
#include "base/text.h"
#include "base/version.h"
#include "platform/event_log.h"
#include "platform/files.h"
#include "platform/temporary_folder.h"

extern char** environ;

namespace lumora::updater {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr const char* apply_role = "--apply-update";
constexpr const char* package_role = "--install-package";
constexpr const char* editor_name = "lumora_editor";
const fs::path package_folder = "/usr/lib/lumora-ocr";  // as the package has it

// A program that lacks a library or crashes at its start does so at once.
constexpr auto time_to_fail = 10s;

Result<pid_t> start(std::vector<std::string> arguments) {
    std::vector<char*> pointers;
    for (std::string& argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    pid_t id = 0;
    const int reason = posix_spawnp(&id, pointers.front(), nullptr, nullptr, pointers.data(), environ);
    if (reason != 0) return fail("Không chạy được " + arguments.front(), system_error(reason));
    return id;
}

// Gives the exit status; -1 for a crash.
Result<int> run(std::vector<std::string> arguments) {
    const pid_t id = TRY(start(std::move(arguments)));
    int status = 0;
    while (waitpid(id, &status, 0) < 0)
        if (errno != EINTR) return std::unexpected(system_error(errno));
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

// Beside the program: only within one file system a folder can be swapped.
fs::path unpacking_folder(const fs::path& program_folder) {
    return program_folder.parent_path() / ".lumora-ocr-update";
}

fs::path unpacked_program(const fs::path& program_folder) {
    return unpacking_folder(program_folder) / package_folder.relative_path();
}

// Whether another process runs out of the folder: a program that watches a folder for scans may do so for
// weeks, and starts parts of itself anew.
bool is_in_use(const fs::path& folder) {
    std::error_code error;
    for (fs::directory_iterator process("/proc", error), end; !error && process != end;
         process.increment(error)) {
        std::error_code not_ours;
        const std::string program = fs::read_symlink(process->path() / "exe", not_ours).string();
        const auto id = parse_unsigned(process->path().filename().string());
        if (id && *id != static_cast<std::uint64_t>(getpid()) && program.starts_with(folder.string() + '/'))
            return true;
    }
    return false;
}

// What was true when the package was downloaded may be long ago.
Result<RemoteRelease> read_signed_release(const fs::path& manifest, const fs::path& program_folder) {
    const auto settings = TRY(load_update_settings(program_folder));
    if (!settings) return fail("Chưa cấu hình dịch vụ cập nhật");
    const std::string reply =
        TRY(read_file(TRY(open_regular_file_limited(manifest, max_reply_bytes)), max_reply_bytes));
    auto release = TRY(read_latest_release(reply, settings->key, program_version));
    if (!release) return fail("Không có phiên bản mới hơn");
    return *std::move(release);
}

Result<> unpack_beside(const fs::path& archive, const fs::path& program_folder) {
    const fs::path folder = unpacking_folder(program_folder);
    if (is_in_use(folder))
        return fail("Phiên bản trước lần cập nhật vừa rồi vẫn đang chạy. Hãy đóng nó trước.");
    std::error_code error;
    fs::remove_all(folder, error);
    if (!error) fs::create_directory(folder, error);
    if (error) return fail("Không ghi được vào " + folder.string(), system_error(error.value()));
    const fs::path program = unpacked_program(program_folder);
    const auto status = run({"dpkg-deb", "--extract", archive.string(), folder.string()});
    if (!status || *status != 0 || access((program / editor_name).c_str(), X_OK) != 0) {
        fs::remove_all(folder, error);
        return fail("Không giải nén được gói cập nhật. Đĩa có thể đã đầy.",
                    status ? Error(archive.string()) : status.error());
    }
    // A release without settings of its own leaves the user's.
    fs::copy_file(program_folder / "update.json", program / "update.json", fs::copy_options::skip_existing,
                  error);
    const File written(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (!written || syncfs(written.descriptor()) != 0)
        return fail("Không ghi được vào " + folder.string(), system_error(errno));
    return {};
}

Result<> install_as_administrator(const ReadyUpdate& update, const fs::path& program_folder) {
    std::vector<std::string> arguments{(program_folder / editor_name).string(), package_role,
                                       update.archive.string(), update.manifest.string()};
    if (geteuid() != 0) arguments.insert(arguments.begin(), "pkexec");
    const auto status = run(std::move(arguments));
    if (!status)
        return fail("Thiếu pkexec. Hãy cài bằng lệnh: sudo apt install " + update.archive.string(),
                    status.error());
    if (*status == 126 || *status == 127)
        return fail("Người dùng hủy cấp quyền Administrator để hoàn tất cập nhật.");
    if (*status != 0) return fail("Trình cài gói của hệ thống không cài được bản cập nhật.");
    return {};
}

// The administrator's part. The file lies where others may change it: it is checked and installed from a
// copy that they can't reach.
Result<> install_package(const fs::path& archive, const fs::path& manifest) {
    const RemoteRelease release = TRY(read_signed_release(manifest, executable_folder()));
    const auto folder = TRY(TemporaryFolder::create("/var/tmp", "lumora-ocr-"));
    const fs::path copy = folder.path() / "lumora-ocr.deb";
    {
        const std::uint64_t size = release.archive_size_bytes;
        const std::string bytes = TRY(read_file(TRY(open_regular_file_limited(archive, size)), size));
        TRY(write_file_atomic(copy, bytes));
    }
    TRY(check_archive(copy, release));
    setenv("DEBIAN_FRONTEND", "noninteractive", 1);
    const int status = TRY(run({"apt-get", "install", "--yes", copy.string()}));
    if (status != 0) return fail(fmt::format("apt-get: {}", status));
    return {};
}

Result<> swap_folders(const fs::path& one, const fs::path& other) {
    if (renameat2(AT_FDCWD, one.c_str(), AT_FDCWD, other.c_str(), RENAME_EXCHANGE) == 0) return {};
    return fail("Không thay thế được tệp " + other.string(), system_error(errno));
}

// False when the program ended in failure right after its start.
bool starts_well(const fs::path& program) {
    const auto id = start({program.string()});
    if (!id) return false;
    for (const auto end = std::chrono::steady_clock::now() + time_to_fail;
         std::chrono::steady_clock::now() < end; std::this_thread::sleep_for(100ms)) {
        int status = 0;
        if (waitpid(*id, &status, WNOHANG) == *id) return WIFEXITED(status) && WEXITSTATUS(status) == 0;
    }
    return true;
}

// Icons and notices stand outside of the folder that was swapped.
void copy_shared_files(const fs::path& from, const fs::path& to) {
    std::error_code error;
    for (fs::recursive_directory_iterator file(from, error), end; !error && file != end;
         file.increment(error)) {
        std::error_code failed;
        if (!file->is_regular_file(failed)) continue;
        const fs::path target = to / file->path().lexically_relative(from);
        fs::create_directories(target.parent_path(), failed);
        auto source = open_regular_file_limited(file->path(), mebibyte);
        if (!source) continue;
        if (const auto content = read_file(*std::move(source), mebibyte))
            (void)write_file_atomic(target, *content, Durability::Cached);
    }
}

}  // namespace

Installation find_installation(const fs::path& program_folder) {
    if (program_folder == package_folder) return Installation::Package;
    const fs::path parent = program_folder.parent_path();
    const bool installed = program_folder.filename() == "lumora-ocr" && parent.filename() == "lib";
    return installed && access(parent.c_str(), W_OK) == 0 ? Installation::UserFolder : Installation::None;
}

Result<> install_update(const ReadyUpdate& update, const fs::path& folder) {
    const RemoteRelease release = TRY(read_signed_release(update.manifest, folder));
    TRY(check_archive(update.archive, release));
    switch (find_installation(folder)) {
        case Installation::Package:
            TRY(install_as_administrator(update, folder));
            break;
        case Installation::UserFolder:
            TRY(unpack_beside(update.archive, folder));
            break;
        case Installation::None:
            return fail("Không thay thế được tệp " + folder.string());
    }
    std::error_code ignored;  // then the next download removes them
    fs::remove(update.archive, ignored);
    fs::remove(update.manifest, ignored);
    return {};
}

Result<> replace_program(const fs::path& folder) {
    const fs::path unpacked = unpacking_folder(folder);
    const fs::path staged = unpacked_program(folder);
    std::error_code ignored;
    TRY(swap_folders(staged, folder));
    if (!starts_well(folder / editor_name)) {
        TRY(swap_folders(staged, folder));
        fs::remove_all(unpacked, ignored);
        return fail("Phiên bản mới không khởi động được");
    }
    copy_shared_files(unpacked / "usr/share", folder.parent_path().parent_path() / "share");
    if (!is_in_use(staged)) fs::remove_all(unpacked, ignored);  // else next time
    return {};
}

void start_updated_program() {
    const fs::path folder = executable_folder();
    if (find_installation(folder) == Installation::UserFolder)
        execl("/proc/self/exe", editor_name, apply_role, nullptr);
    const std::string editor = (folder / editor_name).string();
    execl(editor.c_str(), editor.c_str(), nullptr);
}

std::optional<int> serve_as_updater(int argc, char** argv) {
    const std::string_view role = argc > 1 ? argv[1] : "";
    if (role == apply_role) {
        const fs::path folder = executable_folder();  // goes by another name when it was replaced
        const auto replaced = replace_program(folder);
        append_event_log(updater_event_log, replaced ? "apply_replace_ok" : "apply_replace_err",
                         replaced ? "target=" + folder.string() : replaced.error().with_causes());
        if (replaced) return 0;
        const std::string editor = (folder / editor_name).string();
        execl(editor.c_str(), editor.c_str(), update_failed_argument, nullptr);
        return 1;
    }
    if (role != package_role || argc != 4) return std::nullopt;
    const auto installed = install_package(argv[2], argv[3]);
    if (!installed) fmt::print(stderr, "Error: {}\n", installed.error().with_causes());
    return installed ? 0 : 1;
}

}  // namespace lumora::updater
