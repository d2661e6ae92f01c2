#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "base/result.h"

namespace lumora {

inline constexpr std::uint64_t mebibyte = 1024 * 1024;
inline constexpr std::uint64_t max_image_file_bytes = 256 * mebibyte;  // pictures, and PDFs to edit
inline constexpr std::uint64_t max_pdf_file_bytes = 4'294'967'295;     // PDFs to read

// An open file, closed with the object.
class File {
  public:
    File() = default;
    explicit File(int descriptor) : descriptor_(descriptor) {}
    File(File&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
    File& operator=(File&& other) noexcept {
        std::swap(descriptor_, other.descriptor_);
        return *this;
    }
    ~File();

    [[nodiscard]] int descriptor() const { return descriptor_; }
    [[nodiscard]] explicit operator bool() const { return descriptor_ >= 0; }

  private:
    int descriptor_ = -1;
};

// Opens /dev/null in place of standard input, output or error that the program was started
// without: the next file opened would get its number, and what is printed would go into it.
void fill_standard_descriptors();

// Passes when the path does not exist or is itself no symbolic link. Folders above it
// may be links.
[[nodiscard]] Result<> reject_redirected_path(const std::filesystem::path& path);

// Opens a regular file of at most `limit` bytes for reading. Links, folders, pipes and
// devices are refused without blocking; a caller that accepts links resolves them first.
[[nodiscard]] Result<File> open_regular_file_limited(const std::filesystem::path& path, std::uint64_t limit);

// The rest of the file. Fails with "Tệp vượt giới hạn khi đang đọc" when it has grown
// beyond `limit`.
[[nodiscard]] Result<std::string> read_file(File file, std::uint64_t limit);

// Makes the file if need be and locks it against other programs until it is closed. Gives up after
// half a second: one that never lets go must not stop this one.
[[nodiscard]] Result<File> lock_file(const std::filesystem::path& path);

// Whether somebody has the file open for writing. Nothing when the system does not tell: other
// people's files, network drives.
[[nodiscard]] std::optional<bool> is_being_written(const File& file);

// The same for one of the many things that the file stands for, told apart by `number`. Also holds
// against other threads. Gives up after ten seconds.
[[nodiscard]] Result<File> lock_file_part(const std::filesystem::path& path, std::uint64_t number);

// 64 lower-case hex digits over the rest of the file, with the same limit.
[[nodiscard]] Result<std::string> hash_file_sha256_hex(File file, std::uint64_t limit);
[[nodiscard]] std::string sha256_hex(std::string_view bytes);

// The folder that holds the running executable.
[[nodiscard]] std::filesystem::path executable_folder();

// The user's own folder for data that stays on this machine: LOCALAPPDATA when set, else
// XDG_DATA_HOME, else ~/.local/share, else the temporary folder; with "OrviLumoraScan" below it.
[[nodiscard]] std::filesystem::path resolve_local_app_data_dir();

}  // namespace lumora
