#pragma once

#include <array>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>

#include "platform/helper_process.h"
#include "render/pdf_protocol.h"
#include "render/pdf_reader.h"

namespace lumora {

// Hands each request to a worker process that is free, and waits when both are busy. A worker
// that has died, hangs or breaks the protocol is ended; its place gets a new one with the
// next request. No request is tried twice: the file may be what ended the worker.
class PdfWorkerPool : public PdfReader {
  public:
    explicit PdfWorkerPool(std::chrono::milliseconds time_limit = std::chrono::seconds(90))
        : time_limit_(time_limit) {}

    void start_ahead() override;

  private:
    struct Slot {
        bool busy = false;
        std::optional<HelperProcess> worker;
    };

    Result<PdfAnswer> run(const std::filesystem::path& path, const PdfWorkerRequest& request) override;
    Slot& acquire();
    void release(Slot& slot);
    Result<PdfReply> exchange(HelperProcess& worker, const std::string& frame,
                              PdfWorkerRequest::Kind kind) const;

    std::chrono::milliseconds time_limit_;
    std::mutex lock_;
    std::condition_variable released_;
    std::array<Slot, 2> slots_;
};

}  // namespace lumora
