#pragma once

#include <atomic>
#include <cstddef>
#include <functional>
#include <memory>
#include <utility>

#include "gui/state/background_tasks.h"

namespace lumora::gui {

// One piece of long work of a tool: it shows how far it is and can be stopped. All but the work itself
// belongs to the window's thread.
class FollowedTask {
  public:
    struct Progress {
        std::atomic<bool> cancel = false;
        std::atomic<std::size_t> done = 0;
        std::size_t total = 0;
    };

    FollowedTask() = default;
    ~FollowedTask() { cancel(); }  // does not wait
    FollowedTask(const FollowedTask&) = delete;
    FollowedTask& operator=(const FollowedTask&) = delete;

    // Stops what ran before. `then` gets the result, but never after cancel().
    template <typename T>
    Result<> start(BackgroundTasks& tasks, std::size_t total, std::function<T(Progress&)> work,
                   std::function<void(T)> then) {
        cancel();
        const auto progress = std::make_shared<Progress>();
        progress->total = total;
        TRY(tasks.start([this, progress, work = std::move(work), then = std::move(then)] {
            auto result = std::make_shared<T>(work(*progress));
            return [this, progress, then, result] {
                if (progress->cancel) return;  // then `this` may be gone too
                progress_.reset();
                then(std::move(*result));
            };
        }));
        progress_ = progress;
        return {};
    }

    void cancel() {
        if (progress_) progress_->cancel = true;
        progress_.reset();
    }

    [[nodiscard]] bool running() const { return progress_ != nullptr; }
    [[nodiscard]] std::size_t done() const { return progress_ ? progress_->done.load() : 0; }
    [[nodiscard]] std::size_t total() const { return progress_ ? progress_->total : 0; }

  private:
    std::shared_ptr<Progress> progress_;
};

}  // namespace lumora::gui
