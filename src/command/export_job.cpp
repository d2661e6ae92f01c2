#include "command/export_job.h"

#include "command/export.h"
#include "command/word_session.h"
#include "jobs/start_job.h"

namespace lumora::command {
namespace {

Result<WordSessionResult> write_export(CommandContext& context, const ExportRequest& request,
                                       const ExportProgress& progress) {
    const PageDocument& arranged = request.arranged;
    if (is_word_format(request.format) && !arranged.slots.empty())
        return export_docx_via_word_session(context, request.document, arranged, request.path, progress);
    auto [path, pages] = TRY(export_selected_pages(context, request.document, arranged.slots, request.format,
                                                   request.path, progress));
    return WordSessionResult{std::move(path), pages};
}

}  // namespace

Result<std::string> start_export_job(CommandContext& context, ExportRequest request) {
    const std::size_t total =
        request.arranged.slots.empty() ? request.document.page_count : request.arranged.slots.size();
    return start_job(context, "export", total,
                     [&context, request = std::move(request)](const RunningJob& job) -> Result<bool> {
                         const Task task = job.task(context.pool);
                         const auto progress = [&](std::size_t done) {
                             job.jobs.update_job_progress(job.id, done, done);
                             return task.go_on();
                         };
                         auto written = TRY(write_export(context, request, progress));
                         job.jobs.update_job_progress(job.id, written.pages, written.pages);
                         job.jobs.report_output(job.id, std::move(written.path), written.pictures);
                         return true;
                     });
}

}  // namespace lumora::command
