#pragma once

#include <sys/types.h>

#include <chrono>
#include <cstdint>
#include <span>

#include "base/result.h"
#include "platform/files.h"

namespace lumora {

// A second process of this same executable, with its standard input and output in our hands
// and nothing else of ours: no other descriptor, no terminal. It ends with the object.
class HelperProcess {
  public:
    using Deadline = std::chrono::steady_clock::time_point;

    // `role` is the only argument that the new process gets.
    [[nodiscard]] static Result<HelperProcess> start(const char* role);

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
    HelperProcess(pid_t id, File input, File output)
        : id_(id), input_(std::move(input)), output_(std::move(output)) {}

    pid_t id_ = 0;  // 0: none, or ended and taken note of
    File input_;
    File output_;
};

}  // namespace lumora
