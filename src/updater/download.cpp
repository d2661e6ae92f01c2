#include "updater/download.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <thread>

#include "base/file_write.h"
#include "base/text.h"
#include "platform/files.h"
#include "store/strict_json.h"
#include "updater/http.h"

namespace lumora::updater {
namespace {

namespace fs = std::filesystem;

constexpr std::uint64_t min_size_for_parts = 1024 * 1024;
constexpr std::size_t part_count = 4;
constexpr std::chrono::seconds download_patience{20};

// Loads one part of the package to its place in the file; without a range the whole package.
Result<> load_part(const RemoteRelease& release, std::optional<ByteRange> range, const File& file,
                   DownloadProgress& progress) {
    const std::uint64_t size = range ? range->last - range->first + 1 : release.archive_size_bytes;
    const std::uint64_t start = range ? range->first : 0;
    std::uint64_t written = 0;
    std::optional<Error> fault;
    const auto take = [&](std::string_view bytes) {
        if (bytes.size() > size - written) {
            fault.emplace("Dữ liệu tải xuống vượt quá kích thước khai báo trong manifest");
            return false;
        }
        while (!bytes.empty()) {
            const ssize_t count =
                pwrite(file.descriptor(), bytes.data(), bytes.size(), static_cast<off_t>(start + written));
            if (count < 0 && errno == EINTR) continue;
            if (count < 0) {
                fault.emplace("Không ghi được gói cập nhật", system_error(errno));
                return false;
            }
            bytes.remove_prefix(static_cast<std::size_t>(count));
            written += static_cast<std::uint64_t>(count);
            progress.received += static_cast<std::uint64_t>(count);
        }
        return true;
    };
    const auto status = http_get({release.download_url, range, download_patience, &progress.cancel}, take);
    if (fault) return std::unexpected(*std::move(fault));
    if (!status) return std::unexpected(status.error());
    if (written == size) return {};
    return fail(fmt::format("Tải bản cập nhật thất bại (HTTP {}, {}/{} bytes)", *status, written, size));
}

// Several connections at once load faster; not every server gives parts.
bool load_in_parts(const RemoteRelease& release, const File& file, DownloadProgress& progress) {
    const std::uint64_t size = release.archive_size_bytes;
    if (size < min_size_for_parts) return false;
    const std::uint64_t length = (size + part_count - 1) / part_count;
    std::array<bool, part_count> loaded{};
    try {
        std::vector<std::jthread> threads;  // waited for at the end of the block
        for (std::size_t i = 0; i < part_count; ++i)
            threads.emplace_back([&, i] {
                const ByteRange range{i * length, std::min((i + 1) * length, size) - 1};
                loaded[i] = load_part(release, range, file, progress).has_value();
            });
    } catch (const std::system_error&) {  // no more threads
        return false;
    }
    return std::ranges::all_of(loaded, std::identity());
}

Result<> load_package(const RemoteRelease& release, const fs::path& path, DownloadProgress& progress) {
    const File file(open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600));
    if (!file) return fail("Không ghi được gói cập nhật", system_error(errno));
    progress.received = 0;
    if (load_in_parts(release, file, progress)) return {};
    progress.received = 0;
    return load_part(release, std::nullopt, file, progress);
}

void remove_old_packages(const fs::path& staging) {
    std::error_code error, ignored;
    for (fs::directory_iterator file(staging, error), end; !error && file != end; file.increment(error))
        if (file->path().filename() != ".lock") fs::remove(file->path(), ignored);
}

}  // namespace

Result<std::optional<UpdateSettings>> load_update_settings(const fs::path& program_folder) {
    const fs::path path = program_folder / "update.json";
    if (std::error_code ignored; !fs::exists(path, ignored)) return std::nullopt;
    const std::string text = TRY(read_file(TRY(open_regular_file_limited(path, mebibyte)), mebibyte));
    std::string address, public_key;
    const auto read = read_strict_json(text, [&](const Json& json) {
        StrictRecord record(json);
        record.required("address", address);
        record.required("public_key", public_key);
        return true;
    });
    if (!read) return fail("Cấu hình cập nhật không hợp lệ: " + path.string(), read.error());
    if (is_blank(address) || is_blank(public_key)) return std::nullopt;
    address = TRY(parse_update_url(address));
    while (address.ends_with('/')) address.pop_back();
    PublicKey key = TRY(PublicKey::read(public_key));
    return UpdateSettings{address, std::move(key)};
}

Result<std::optional<OfferedRelease>> fetch_latest_release(const UpdateSettings& settings,
                                                           std::string_view current_version,
                                                           const std::atomic<bool>* cancel) {
    std::string reply;
    bool too_long = false;
    const HttpRequest request{.url = fmt::format("{}/api/app/latest?channel=stable&current_version={}",
                                                 settings.address, current_version),
                              .range = {},
                              .cancel = cancel};
    const auto status = http_get(request, [&](std::string_view bytes) {
        too_long = reply.size() + bytes.size() > max_reply_bytes;
        if (!too_long) reply += bytes;
        return !too_long;
    });
    if (too_long) return fail(fmt::format("Phản hồi manifest vượt giới hạn {} B", max_reply_bytes));
    if (!status) return std::unexpected(status.error());
    if (*status != 200) return fail(fmt::format("Máy chủ cập nhật trả về HTTP {}", *status));
    auto release = TRY(read_latest_release(reply, settings.key, current_version));
    if (!release) return std::nullopt;
    return OfferedRelease{*std::move(release), std::move(reply)};
}

fs::path update_staging_dir() {
    return resolve_local_app_data_dir() / "updates";
}

Result<> check_archive(const fs::path& archive, const RemoteRelease& release) {
    File file = TRY(open_regular_file_limited(archive, release.archive_size_bytes));
    if (TRY(hash_file_sha256_hex(std::move(file), release.archive_size_bytes)) == release.archive_sha256)
        return {};
    return fail("Tệp nén cập nhật bị hỏng hoặc sai chữ ký SHA-256");
}

Result<ReadyUpdate> download_and_verify_update(const OfferedRelease& offered, const fs::path& staging,
                                               DownloadProgress& progress) {
    const RemoteRelease& release = offered.release;
    std::error_code error;
    fs::create_directories(staging, error);
    if (error) return fail("Không tạo được thư mục cập nhật", system_error(error.value()));
    TRY(reject_redirected_path(staging));
    const File lock = TRY(lock_file(staging / ".lock"));

    const ReleaseVersion version = parse_release_version(release.version).value_or(ReleaseVersion{});
    const std::string name = fmt::format("lumora-ocr_{}.{}.{}", version.major, version.minor, version.patch);
    const ReadyUpdate ready{release.version, release.notes, release.force_update, staging / (name + ".deb"),
                            staging / (name + ".json")};
    if (!check_archive(ready.archive, release)) {
        remove_old_packages(staging);
        const fs::path part = ready.archive.string() + ".part";
        auto loaded = load_package(release, part, progress);
        if (loaded) loaded = check_archive(part, release);
        if (loaded) fs::rename(part, ready.archive, error);
        if (loaded && error) loaded = std::unexpected(system_error(error.value()));
        if (!loaded) {
            fs::remove(part, error);
            return std::unexpected(loaded.error());
        }
    }
    TRY(write_file_atomic(ready.manifest, offered.reply));
    return ready;
}

}  // namespace lumora::updater
