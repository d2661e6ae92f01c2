#include "jobs/start_job.h"

#include <fmt/format.h>

#include "base/log.h"
#include "base/priority.h"

namespace lumora {
namespace {

void run(const RunningJob& job, const JobWork& work) {
    work_behind_window();
    Result<bool> success = false;
    try {
        success = work(job);
    } catch (const std::exception& error) {
        log(LogLevel::Error, "lumora_ocr::jobs",
            fmt::format("Tác vụ {} dừng đột ngột: {}", job.id, error.what()));
        success = fail("Tác vụ dừng đột ngột", Error(error.what()));
    }
    const bool cancelled = !success && success.error().cancelled;
    job.jobs.finish_job(job.id, success.value_or(false),
                        success || cancelled ? std::string() : success.error().with_causes());
}

}  // namespace

Result<std::string> start_job(CommandContext& context, std::string_view name, std::uint64_t total,
                              JobWork work) {
    const std::string id = fmt::format("{}_{}", name, take_job_number());
    const RunningJob job{*context.jobs, id, context.jobs->create_job(id, total)};
    if (auto started = context.start_thread([job, work = std::move(work)] { run(job, work); }); !started) {
        context.jobs->finish_job(id, false);
        return std::unexpected(started.error());
    }
    return id;
}

}  // namespace lumora
