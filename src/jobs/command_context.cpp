#include "jobs/command_context.h"

#include <fmt/format.h>

#include <system_error>

#include "base/log.h"

namespace lumora {

CommandContext::CommandContext(std::filesystem::path projects_root, PdfReader& pdf_reader)
    : CommandContext(std::move(projects_root), pdf_reader, std::make_shared<Means>()) {}

CommandContext::CommandContext(std::filesystem::path projects_root, const CommandContext& other)
    : CommandContext(std::move(projects_root), other.pdf, other.means_) {}

CommandContext::CommandContext(std::filesystem::path projects_root, PdfReader& pdf_reader,
                               std::shared_ptr<Means> means)
    : means_(std::move(means)),
      store(std::make_shared<ProjectStore>(std::move(projects_root))),
      jobs(std::make_shared<JobRegistry>()),
      pdf(pdf_reader),
      models(means_->models),
      pool(means_->pool),
      budget(means_->budget) {}

CommandContext::~CommandContext() {
    jobs->cancel_all_jobs();
}

Result<> CommandContext::start_thread(std::function<void()> work) {
    const auto workers = workers_.lock();
    workers->remove_if([](const Worker& worker) { return worker.finished->load(); });
    auto finished = std::make_shared<std::atomic<bool>>(false);
    try {
        std::jthread thread([work = std::move(work), finished] {
            try {
                work();
            } catch (const std::exception& error) {
                log(LogLevel::Error, "lumora_ocr::jobs",
                    fmt::format("Luồng nền dừng đột ngột: {}", error.what()));
            }
            *finished = true;
        });
        workers->push_back({std::move(finished), std::move(thread)});
    } catch (const std::system_error& error) {
        return fail("Không thể tạo luồng xử lý", Error(error.what()));
    }
    return {};
}

std::unique_ptr<CommandContext> create_command_context(const std::filesystem::path& projects_root) {
    return std::make_unique<CommandContext>(projects_root, isolated_pdf_reader());
}

}  // namespace lumora
