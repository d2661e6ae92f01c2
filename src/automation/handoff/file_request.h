#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// Starting the program again, while the editor is open, hands the files to that editor.
namespace lumora::automation {

// What is to be done with files that come from outside, such as from the file manager.
enum class FileAction : std::uint8_t { Open, MergeA4, Compress5Mb, OcrPro, RestoreFocus };

// The words of --explorer-action: open, merge-a4, compress-5mb, ocr-pro.
[[nodiscard]] Result<FileAction> parse_explorer_action(std::string_view text);

struct FileRequest {
    FileAction action = FileAction::RestoreFocus;  // which only brings the window to the front
    std::vector<std::filesystem::path> files;
    std::string activation;  // what the desktop gave the new start as its right to the focus
    bool operator==(const FileRequest&) const = default;
};

inline constexpr std::size_t max_request_bytes = 1024 * 1024;

// Fails for names that are no UTF-8, and for requests above the limit.
[[nodiscard]] Result<std::string> write_request(const FileRequest& request);

// Refuses whatever write_request() would not have written, but passes over keys that it doesn't know.
[[nodiscard]] Result<FileRequest> read_request(std::string_view text);

// A file manager may start the program once for each selected file. Requests that come in quick
// succession become one: the first action holds for all their files.
class RequestMerger {
  public:
    using Time = std::chrono::steady_clock::time_point;
    static constexpr std::chrono::milliseconds quiet_time{280};

    void add(FileRequest request, Time now);
    [[nodiscard]] std::optional<Time> due() const;  // when to take what has come; none: nothing has
    [[nodiscard]] FileRequest take();

  private:
    std::optional<FileRequest> pending_;
    Time last_arrival_;
};

}  // namespace lumora::automation
