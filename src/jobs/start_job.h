#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "jobs/command_context.h"

namespace lumora {

// A job as its own work sees it.
struct RunningJob {
    JobRegistry& jobs;
    std::string id;
    CancelFlag cancel;

    [[nodiscard]] Task task(ThreadPool& pool) const { return {cancel.get(), &pool}; }
};

// False: the job worked to its end, but not every item succeeded.
using JobWork = std::function<Result<bool>(const RunningJob&)>;

// Runs `work` on a thread of its own and gives the id of the job at once. Follow it with
// context.jobs->get_job_snapshot(id) until the status is no longer Running. `name` begins the id;
// `total` is the number of items that the work counts.
[[nodiscard]] Result<std::string> start_job(CommandContext& context, std::string_view name,
                                            std::uint64_t total, JobWork work);

}  // namespace lumora
