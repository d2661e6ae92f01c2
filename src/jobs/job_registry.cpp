#include "jobs/job_registry.h"

namespace lumora {

std::string_view name_of(JobStatus status) {
    constexpr std::string_view names[] = {"running", "done", "failed", "cancelled"};
    return names[static_cast<std::size_t>(status)];
}

CancelFlag JobRegistry::create_job(const std::string& id, std::uint64_t total) {
    auto cancel = std::make_shared<std::atomic<bool>>(false);
    const std::lock_guard lock(mutex_);
    jobs_[id] = {cancel, {.id = id, .status = JobStatus::Running, .total = total}};
    return cancel;
}

void JobRegistry::update_job_progress(const std::string& id, std::uint64_t done, std::uint64_t current) {
    const std::lock_guard lock(mutex_);
    const auto job = jobs_.find(id);
    if (job == jobs_.end()) return;
    job->second.state.done = done;
    job->second.state.current = current;
}

void JobRegistry::report_failure(const std::string& id, std::uint64_t item, std::string reason) {
    const std::lock_guard lock(mutex_);
    const auto job = jobs_.find(id);
    if (job != jobs_.end()) job->second.state.failures[item] = std::move(reason);
}

void JobRegistry::report_output(const std::string& id, std::filesystem::path file,
                                std::uint64_t picture_pages) {
    const std::lock_guard lock(mutex_);
    const auto job = jobs_.find(id);
    if (job == jobs_.end()) return;
    job->second.state.output = std::move(file);
    job->second.state.picture_pages = picture_pages;
}

void JobRegistry::finish_job(const std::string& id, bool success, std::string error) {
    const std::lock_guard lock(mutex_);
    const auto job = jobs_.find(id);
    if (job == jobs_.end()) return;
    job->second.state.status = *job->second.cancel ? JobStatus::Cancelled
                               : success           ? JobStatus::Done
                                                   : JobStatus::Failed;
    job->second.state.error = std::move(error);
}

bool JobRegistry::cancel_job(const std::string& id) {
    const std::lock_guard lock(mutex_);
    const auto job = jobs_.find(id);
    if (job == jobs_.end() || job->second.state.status != JobStatus::Running) return false;
    *job->second.cancel = true;
    return true;
}

void JobRegistry::cancel_all_jobs() {
    const std::lock_guard lock(mutex_);
    for (auto& [id, job] : jobs_)
        if (job.state.status == JobStatus::Running) *job.cancel = true;
}

std::optional<JobSnapshot> JobRegistry::get_job_snapshot(const std::string& id) const {
    const std::lock_guard lock(mutex_);
    const auto job = jobs_.find(id);
    if (job == jobs_.end()) return std::nullopt;
    return job->second.state;
}

std::uint64_t take_job_number() {
    static std::atomic<std::uint64_t> next = 0;
    return next++;
}

}  // namespace lumora
