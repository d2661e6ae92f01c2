#pragma once

#include <sys/types.h>

#include <chrono>
#include <cstdint>
#include <functional>
#include <span>

#include "base/result.h"
#include "platform/files.h"

namespace lumora {

// A second process, with its standard input and output in our hands and no other descriptor or terminal of
// ours. It ends with the object.
class HelperProcess {
  public:
    using Deadline = std::chrono::steady_clock::time_point;

    // `role` is the only argument that the new process gets. It runs this same executable, or the `program`
    // that stands beside it.
    [[nodiscard]] static Result<HelperProcess> start(const char* role, const char* program = nullptr);

    // A copy of this process as it stands, which has no libraries to load. It runs `work`, which must end it.
    // Only for programs with a single thread that hold no secrets. It ends with that thread.
    [[nodiscard]] static Result<HelperProcess> copy(const std::function<void()>& work);

    HelperProcess(HelperProcess&& other) noexcept;
    HelperProcess& operator=(HelperProcess&& other) noexcept;
    ~HelperProcess();

    [[nodiscard]] bool running();
    [[nodiscard]] pid_t id() const { return id_; }

    [[nodiscard]] Result<> send(std::span<const std::uint8_t> bytes);

    // Until there is something to receive, or the process has ended. False when time is up before.
    [[nodiscard]] bool wait_for_output(Deadline deadline) const;

    // Fills the whole span, or fails when the process has ended or time is up.
    [[nodiscard]] Result<> receive(std::span<std::uint8_t> bytes, Deadline deadline);

  private:
    using Spawn = std::function<Result<pid_t>(const File& input, const File& output)>;
    [[nodiscard]] static Result<HelperProcess> connect(const Spawn& spawn);

    HelperProcess(pid_t id, File input, File output)
        : id_(id), input_(std::move(input)), output_(std::move(output)) {}

    pid_t id_ = 0;  // 0: none, or ended and taken note of
    File input_;
    File output_;
};

}  // namespace lumora
