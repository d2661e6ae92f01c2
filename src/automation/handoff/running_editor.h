#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "automation/handoff/file_request.h"
#include "platform/files.h"

namespace lumora::automation {

// Where the editor of this user on this screen listens: a socket that nobody else can reach. Fails
// when there is no safe place for it.
[[nodiscard]] Result<std::filesystem::path> editor_socket();

// True when the editor has taken the request in. Waits for an editor that is just starting, and one
// second at most for an answer.
[[nodiscard]] bool send_request(const std::filesystem::path& socket, const FileRequest& request);

// The right to be the editor that others hand their files to. It listens from the first moment on;
// what comes waits until it is taken.
class RunningEditor {
  public:
    // Null when another editor has the right, or the socket can't be made.
    [[nodiscard]] static std::unique_ptr<RunningEditor> start(const std::filesystem::path& socket);
    ~RunningEditor();

    // `wake` is called from another thread when there is something to take.
    void set_wake(std::function<void()> wake);
    [[nodiscard]] std::vector<FileRequest> take_requests();

  private:
    RunningEditor(File lock, File listener, File stop, std::filesystem::path socket);
    void listen();
    void deliver(FileRequest request);

    File lock_;
    File listener_;
    File stop_;
    std::filesystem::path socket_;
    std::mutex mutex_;
    std::vector<FileRequest> requests_;
    std::function<void()> wake_;
    std::thread thread_;
};

}  // namespace lumora::automation
