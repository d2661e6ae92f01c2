#pragma once

#include <cstdint>
#include <deque>
#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "gui/state/documents.h"

namespace lumora::gui {

// Opening, inserting and closing files. They are read in the background, one request after the other; during
// a recognition they wait for its end.
class DocumentFiles {
  public:
    DocumentFiles(EditorServices& services, Documents& documents, TextEdits& text);

    void open_document_in_tab(const std::filesystem::path& path) { open_files({path}); }
    void open_files(std::vector<std::filesystem::path> paths);  // several become one document
    [[nodiscard]] bool is_opening() const { return !requests_.empty(); }
    [[nodiscard]] const std::vector<std::filesystem::path>& recent_files() const { return recent_files_; }

    // Adds the pages of PDFs and pictures before `position`, or at the end. Without an open document
    // the first file becomes one. `then` is called once they are there, with their document shown.
    void insert_pages_from_files(std::vector<std::filesystem::path> paths,
                                 std::optional<std::size_t> position = {}, std::function<void()> then = {});

    void close_tab(std::size_t index);  // ask first when it has_unsaved_changes()

    // Goes on with what had to wait. Call it now and then.
    void take_next_request();

  private:
    // What the user asked to open or insert.
    struct FileRequest {
        std::vector<std::filesystem::path> paths;
        bool insert = false;
        std::uint64_t document_id = 0;  // to insert into; 0: none was open
        std::uint64_t before_slot = 0;  // 0: at the end
        std::function<void()> then;     // may be none
    };
    using OpenedFile = std::pair<std::filesystem::path, Result<OpenedSource>>;

    void take_request(FileRequest request);
    void finish_request(std::vector<OpenedFile> files);
    std::optional<std::uint64_t> find_open(const Document& file);
    bool show_opened(OpenedSource opened);
    bool insert_opened(const FileRequest& request, std::span<OpenedFile> files);  // false: nothing came in
    void release_sources();

    EditorServices& services_;
    Documents& documents_;
    TextEdits& text_;

    std::optional<File> kept_files_;  // locked
    std::vector<std::filesystem::path> recent_files_;
    std::deque<FileRequest> requests_;
    bool reads_request_ = false;                         // the first one
    std::optional<std::vector<OpenedFile>> read_files_;  // of the first one, while they are held
    bool removes_copies_ = false;  // of closed files: one that is opened again needs a new one
};

}  // namespace lumora::gui
