#pragma once

#include <atomic>
#include <filesystem>
#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <string>
#include <thread>

#include "base/guarded.h"
#include "base/image.h"
#include "base/result.h"
#include "base/thread_pool.h"
#include "jobs/job_registry.h"
#include "jobs/pixel_budget.h"
#include "recognition/models.h"
#include "render/pdf_reader.h"
#include "store/project_store.h"

namespace lumora {

// The page image that regions were last recognised on, ready to be used again.
struct RegionImage {
    std::string key;  // names the image file, the page's geometry and its state
    std::shared_ptr<const RgbImage> image;
};

// What every document command needs: the projects, the running jobs, a way to read PDF
// files, and what is slow to make. One for each run of the command line and one for the
// editor. Any thread may use it.
struct CommandContext {
  private:
    struct Means {
        recognition::Models models;
        ThreadPool pool;
        PixelBudget budget;
    };
    std::shared_ptr<Means> means_;

  public:
    // Reads and writes nothing yet; the folder need not exist.
    CommandContext(std::filesystem::path projects_root, PdfReader& pdf_reader);

    // For other projects: models, threads and memory are those of `other`.
    CommandContext(std::filesystem::path projects_root, const CommandContext& other);

    // Asks all jobs to stop and waits until they have.
    ~CommandContext();

    // Runs `work` on a thread of its own. Fails when the system gives no more threads.
    [[nodiscard]] Result<> start_thread(std::function<void()> work);

    // The task of a call that the user waits for in front of the page.
    [[nodiscard]] Task editor_task(const std::atomic<bool>* cancel = nullptr) {
        return {cancel, &pool, Urgency::Editor};
    }

    std::shared_ptr<ProjectStore> store;
    std::shared_ptr<JobRegistry> jobs;
    PdfReader& pdf;
    const recognition::Models& models;
    ThreadPool& pool;     // all recognition of the process works on it,
    PixelBudget& budget;  // and all runs share this memory
    Guarded<std::optional<RegionImage>> region_image_cache;

  private:
    CommandContext(std::filesystem::path projects_root, PdfReader& pdf_reader, std::shared_ptr<Means> means);

    struct Worker {
        std::shared_ptr<std::atomic<bool>> finished;
        std::jthread thread;
    };
    Guarded<std::list<Worker>> workers_;  // ends first: its threads use the rest
};

// With PDF files read in processes of their own.
[[nodiscard]] std::unique_ptr<CommandContext> create_command_context(
    const std::filesystem::path& projects_root);

}  // namespace lumora
