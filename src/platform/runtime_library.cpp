#include "platform/runtime_library.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <fmt/format.h>

#include <deque>
#include <mutex>
#include <string_view>

#include "generated/runtime_digests.h"

namespace lumora {
namespace {

struct AcceptedFile {
    std::string_view name;
    std::string_view digest;
};

constexpr AcceptedFile accepted_files[] = {
    {"libonnxruntime.so", LUMORA_ONNXRUNTIME_SHA256},
    {"libpdfium.so", LUMORA_PDFIUM_SHA256},
};

}  // namespace

Result<VerifiedFile> verify_runtime_file(const std::filesystem::path& path) {
    const std::string name = path.filename().string();
    if (name.empty()) return fail("Đường dẫn runtime không hợp lệ: " + path.string());
    const AcceptedFile* accepted = nullptr;
    for (const AcceptedFile& candidate : accepted_files)
        if (candidate.name == name) accepted = &candidate;
    if (!accepted) return fail("Tệp runtime chưa được cấu hình xác minh: " + name);

    File file = TRY(open_regular_file_limited(path, max_image_file_bytes));
    // Hashing closes its descriptor, so it gets a second one of the same open file.
    File hashed(fcntl(file.descriptor(), F_DUPFD_CLOEXEC, 0));
    std::string digest = TRY(hash_file_sha256_hex(std::move(hashed), max_image_file_bytes));
    if (digest != accepted->digest)
        return fail("Mã băm runtime không khớp bản đã kiểm tra: " + path.string());
    return VerifiedFile{std::move(file), std::move(digest)};
}

Result<void*> load_runtime_library(const std::filesystem::path& path) {
    // The descriptor stays open for good: the loader knows libraries by name, and a second
    // library under the same number would give back the first.
    static std::deque<VerifiedFile> loaded;
    static std::mutex lock;
    const std::lock_guard guard(lock);
    const VerifiedFile& verified = loaded.emplace_back(TRY(verify_runtime_file(path)));
    const std::string name = fmt::format("/proc/self/fd/{}", verified.file.descriptor());
    if (void* handle = dlopen(name.c_str(), RTLD_NOW | RTLD_LOCAL)) return handle;
    const char* reason = dlerror();
    return fail(reason ? reason : path.string());
}

}  // namespace lumora
