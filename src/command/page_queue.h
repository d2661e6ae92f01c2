#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/result.h"
#include "jobs/job_registry.h"

namespace lumora::command {

// Hands the pages of a job to its workers in order, and reports them to the registry in
// order too, though they end in any: whoever follows the job can take the first `done` pages
// of its list as stored.
class PageQueue {
  public:
    // Everything given must outlive the queue.
    PageQueue(JobRegistry& jobs, const std::string& job_id, std::span<const std::uint64_t> pages,
              const std::atomic<bool>& cancel)
        : jobs_(jobs), job_id_(job_id), pages_(pages), cancel_(cancel), outcomes_(pages.size()) {}

    // The position of the next page in the list; none after the last one or a cancellation.
    [[nodiscard]] std::optional<std::size_t> take();

    // Call it once for each position taken.
    void finish(std::size_t position, bool success);

    // Ends the run, since no page can be worked on.
    void stop(const Error& reason);

    // Once all workers have ended.
    [[nodiscard]] const std::optional<Error>& stop_reason() const { return stop_reason_; }
    [[nodiscard]] bool all_done();

  private:
    enum class Outcome : std::uint8_t { Open, Done, Failed };

    void report();

    JobRegistry& jobs_;
    const std::string& job_id_;
    std::span<const std::uint64_t> pages_;
    const std::atomic<bool>& cancel_;

    std::mutex mutex_;
    std::vector<Outcome> outcomes_;
    std::size_t taken_ = 0;
    std::size_t passed_ = 0;  // this page and all before it have ended
    std::size_t done_ = 0;    // of those, the ones without a failure
    bool stopped_ = false;
    std::optional<Error> stop_reason_;
};

}  // namespace lumora::command
