#include "pdf_ops/pages/edited_image_cache.h"

#include <fmt/format.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdint>

#include "base/file_write.h"

namespace lumora::pdf_ops {

std::filesystem::path edited_pages_folder(const std::filesystem::path& projects_root) {
    return projects_root / ".orvi_edited_cache";
}

Result<std::filesystem::path> store_edited_page(const std::filesystem::path& projects_root,
                                                std::string_view pdf, std::string_view tag) {
    static std::atomic<std::uint64_t> sequence = 0;
    const auto folder = edited_pages_folder(projects_root);
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error) return std::unexpected(system_error(error.value()));
    using namespace std::chrono;
    const auto now = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    const auto path = folder / fmt::format("{}_{}_{}.pdf", tag, std::max<std::int64_t>(now, 0), ++sequence);
    if (const auto written = write_file_atomic(path, pdf); !written)
        return fail("Không thể lưu ảnh đã xử lý: " + path.string(), written.error());
    return path;
}

}  // namespace lumora::pdf_ops
