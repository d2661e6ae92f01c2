#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <string>

#include "jobs/command_context.h"

namespace lumora::gui {

// Work on other threads, whose results come back on the thread that owns this object.
class BackgroundTasks {
  public:
    using Finish = std::function<void()>;

    explicit BackgroundTasks(CommandContext& context);
    ~BackgroundTasks();  // does not wait; results that are still to come are dropped
    BackgroundTasks(const BackgroundTasks&) = delete;
    BackgroundTasks& operator=(const BackgroundTasks&) = delete;

    // Called from any thread when a result waits for take_results().
    void set_wake(std::function<void()> wake);

    // `work` must not touch what the owner's thread may change. It gives what is to be done with
    // its result.
    [[nodiscard]] Result<> start(std::function<Finish()> work);

    // Counts work that runs elsewhere among these tasks for as long as the caller keeps what this gives.
    [[nodiscard]] std::shared_ptr<void> count_in() { return elsewhere_; }

    void take_results();
    [[nodiscard]] std::size_t running() const {
        return running_ + static_cast<std::size_t>(elsewhere_.use_count() - 1);
    }

  private:
    struct Inbox;

    CommandContext& context_;
    std::shared_ptr<Inbox> inbox_;
    std::size_t running_ = 0;
    std::shared_ptr<void> elsewhere_ = std::make_shared<char>();
};

}  // namespace lumora::gui
