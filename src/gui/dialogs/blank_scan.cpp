#include "gui/dialogs/blank_scan.h"

#include <chrono>
#include <thread>

namespace lumora::gui {

Result<pdf_ops::BlankScanResult> scan_blank_pages(CommandContext& context, std::vector<PageSlot> slots,
                                                  TaskProgress& task) {
    const auto job = TRY(pdf_ops::start_blank_page_detection_job(context, std::move(slots)));
    for (;;) {
        const auto now = context.jobs->get_job_snapshot(job.id);
        task.total = now->total;
        task.done = now->done;
        if (task.cancel) context.jobs->cancel_job(job.id);
        if (now->status != JobStatus::Running) break;
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
    }
    auto result = job.result->lock();
    if (!*result) return fail("Đã hủy quét trang trắng.");
    return std::move(**result);
}

}  // namespace lumora::gui
