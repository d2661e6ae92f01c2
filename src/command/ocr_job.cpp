#include "command/ocr_job.h"

#include <fmt/format.h>

#include <algorithm>
#include <atomic>
#include <numeric>
#include <span>

#include "base/log.h"
#include "base/priority.h"
#include "command/document_run.h"
#include "command/kept_source.h"
#include "jobs/start_job.h"
#include "platform/memory.h"
#include "store/pdf_source.h"

namespace lumora::command {
namespace {

constexpr float min_dpi = 36;
constexpr float max_dpi = 600;

// Gives back what pages in work needed, when the last run ends.
class KeptMemory {
  public:
    KeptMemory() {
        constexpr int expected = 1 << 30, of_any_page = 56 << 20, while_nobody_waits = 256 << 20;
        if (runs_++ == 0) keep_freed_memory(expected, is_window_first() ? while_nobody_waits : of_any_page);
    }
    KeptMemory(const KeptMemory&) = delete;
    KeptMemory& operator=(const KeptMemory&) = delete;
    ~KeptMemory() {
        if (--runs_ == 0) release_freed_memory();
    }

  private:
    static inline std::atomic<int> runs_ = 0;
};

// The document's own record lists its pages, too, and must not say anything else of them.
void note_page_states(ProjectStore& store, std::string_view document_id, std::span<const std::uint64_t> pages,
                      const Task& task) {
    auto document = store.load_document(document_id);
    if (!document) return;
    std::vector<Result<PageSummary>> summaries(pages.size());
    task.for_each(pages.size(),
                  [&](std::size_t i) { summaries[i] = store.load_page_summary(document_id, pages[i]); });
    for (std::size_t i = 0; i < pages.size(); ++i) {
        if (!summaries[i] || pages[i] >= document->pages.size()) continue;
        document->pages[pages[i]].status = summaries[i]->status;
        document->pages[pages[i]].error = summaries[i]->error;
    }
    if (const auto saved = store.save_document(*document); !saved)
        log(LogLevel::Warn, "lumora_ocr::command", saved.error().with_causes());
}

}  // namespace

Result<> check_ocr_dpi(float dpi) {
    if (dpi >= min_dpi && dpi <= max_dpi) return {};
    return fail("DPI OCR phải từ 36 đến 600");
}

void prepare_ocr(CommandContext& context, const std::filesystem::path& source) {
    // Before the thread starts. Never given back piece by piece: the end of the process is faster.
    [[maybe_unused]] static const auto& kept = *new KeptMemory;
    // What fails here fails again, and is told, when it is needed.
    if (is_pdf_source(source)) (void)context.start_thread([&pdf = context.pdf] { pdf.start_ahead(); });
    (void)context.start_thread([&models = context.models] {
        (void)models.engine();
        (void)models.layout();
    });
}

Result<std::string> start_ocr_job(CommandContext& context, std::string_view document_id, OcrJobOptions job) {
    Document document = TRY(context.store->load_document(document_id));
    const bool has_new_options = job.options && *job.options != document.options;
    if (has_new_options) document.options = *job.options;
    TRY(check_ocr_dpi(document.options.dpi));
    std::vector<std::uint64_t> pages;
    if (job.pages) {
        pages = std::move(*job.pages);
    } else {
        pages.resize(document.page_count);
        std::iota(pages.begin(), pages.end(), 0);
    }
    if (pages.empty() || std::ranges::max(pages) >= document.page_count)
        return fail("Danh sách trang OCR không hợp lệ");
    const std::size_t count = pages.size();
    std::vector<std::uint64_t> versions;
    for (const std::uint64_t page : pages)
        versions.push_back(context.store->page_version(document.doc_id, page));
    OcrJobRequest request{context,
                          std::move(pages),
                          std::move(versions),
                          document.source_path,
                          document.doc_id,
                          document.options,
                          std::move(job.rotation_overrides),
                          job.user_skew_angle};
    auto kept = std::make_shared<KeptMemory>();  // before the threads of the run start
    return start_job(context, "job_" + document.doc_id, count,
                     [request = std::move(request), document, has_new_options,
                      kept = std::move(kept)](const RunningJob& running) mutable -> Result<bool> {
                         const auto until_the_run_ends = std::move(kept);
                         if (has_new_options) TRY(request.context.store->save_document(document));
                         const auto held = hold_kept_files(*request.context.store);
                         request.source_path = TRY(find_source(*request.context.store, document));
                         auto result = run_document_command(request, running);
                         note_page_states(*request.context.store, request.doc_id, request.pages,
                                          {.pool = &request.context.pool});
                         return result;
                     });
}

}  // namespace lumora::command
