#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <utility>

#include "jobs/command_context.h"

namespace lumora::gui {

// What the worker and the window say to each other.
struct TaskState {
    std::atomic<bool> cancel = false;
    std::atomic<std::uint64_t> done = 0, total = 0;
};

// One piece of work on another thread for a widget that lives on the window's. Its result never
// comes after stop(), after a newer start() or when the owner is gone. Stopping doesn't wait: what the
// work made is dropped later, so results that stand for files must delete these themselves.
class BackgroundTask {
  public:
    explicit BackgroundTask(CommandContext& context) : context_(context) {}
    ~BackgroundTask() { stop(); }
    BackgroundTask(const BackgroundTask&) = delete;
    BackgroundTask& operator=(const BackgroundTask&) = delete;

    // `work` must hold copies of all that it uses.
    template <typename T>
    void start(std::function<Result<T>(TaskState&)> work, std::function<void(Result<T>)> then) {
        run(
            [work = std::move(work), then = std::move(then)](TaskState& state) -> std::function<void()> {
                auto result = std::make_shared<Result<T>>(work(state));
                return [result, then] { then(std::move(*result)); };
            },
            [then](Error error) { then(std::unexpected(std::move(error))); });
    }

    void stop();
    [[nodiscard]] const TaskState* running() const { return state_.get(); }  // null: nothing runs

  private:
    void run(std::function<std::function<void()>(TaskState&)> work, const std::function<void(Error)>& failed);

    CommandContext& context_;
    std::shared_ptr<TaskState> state_;
};

}  // namespace lumora::gui
