#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

// Set once to ask a worker to stop; the worker looks at it between two items.
using CancelFlag = std::shared_ptr<std::atomic<bool>>;

enum class JobStatus : std::uint8_t { Running, Done, Failed, Cancelled };

// In messages: "running", "done", "failed", "cancelled".
[[nodiscard]] std::string_view name_of(JobStatus status);

struct JobSnapshot {
    std::string id;
    JobStatus status = JobStatus::Running;
    std::uint64_t done = 0;
    std::uint64_t total = 0;
    std::uint64_t current = 0;                      // index of the item being worked on
    std::map<std::uint64_t, std::string> failures;  // why an item failed, by its index
    std::string error;                              // why the job could not work at all
    std::filesystem::path output;                   // the file that it wrote, if that is its purpose
    std::uint64_t picture_pages = 0;                // of its pages, those that went in as one picture
    bool operator==(const JobSnapshot&) const = default;
};

// What the rest of the program knows of long work on other threads. Workers write their
// progress, everybody else polls snapshots. Entries stay for as long as the registry.
// Operations on an unknown id do nothing and give false or nothing.
class JobRegistry {
  public:
    // Replaces an entry with the same id.
    CancelFlag create_job(const std::string& id, std::uint64_t total);
    void update_job_progress(const std::string& id, std::uint64_t done, std::uint64_t current);

    void report_failure(const std::string& id, std::uint64_t item, std::string reason);

    void report_output(const std::string& id, std::filesystem::path file, std::uint64_t picture_pages = 0);

    // The last step of a job. One that was cancelled ends as Cancelled, whatever `success` says.
    void finish_job(const std::string& id, bool success, std::string error = {});

    // False when the job runs no longer.
    bool cancel_job(const std::string& id);
    void cancel_all_jobs();

    [[nodiscard]] std::optional<JobSnapshot> get_job_snapshot(const std::string& id) const;

  private:
    struct Entry {
        CancelFlag cancel;
        JobSnapshot state;
    };

    mutable std::mutex mutex_;
    std::map<std::string, Entry> jobs_;
};

// The number in the ids of jobs: 0, 1, 2, ... over all kinds of jobs of the process.
[[nodiscard]] std::uint64_t take_job_number();

}  // namespace lumora
