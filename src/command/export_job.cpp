#include "command/export_job.h"

#include "command/export.h"
#include "jobs/start_job.h"

namespace lumora::command {

Result<std::string> start_export_job(CommandContext& context, ExportRequest request) {
    const std::size_t total = request.places.empty() ? request.document.page_count : request.places.size();
    return start_job(context, "export", total,
                     [&context, request = std::move(request)](const RunningJob& job) -> Result<bool> {
                         const Task task = job.task(context.pool);
                         const auto progress = [&](std::size_t done) {
                             job.jobs.update_job_progress(job.id, done, done);
                             return task.go_on();
                         };
                         auto [path, pages] =
                             TRY(export_selected_pages(context, request.document, request.places,
                                                       request.format, request.path, progress));
                         job.jobs.update_job_progress(job.id, pages, pages);
                         job.jobs.report_output(job.id, std::move(path));
                         return true;
                     });
}

}  // namespace lumora::command
