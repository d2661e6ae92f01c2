#include "gui/state/background_tasks.h"

#include <mutex>
#include <utility>
#include <vector>

namespace lumora::gui {

struct BackgroundTasks::Inbox {
    std::mutex mutex;
    std::vector<Finish> results;
    std::function<void()> wake;

    void put(Finish result) {
        // Under the lock, so that nobody wakes a window that is gone.
        const std::lock_guard lock(mutex);
        results.push_back(std::move(result));
        if (wake) wake();
    }
};

BackgroundTasks::BackgroundTasks(CommandContext& context)
    : context_(context), inbox_(std::make_shared<Inbox>()) {}

BackgroundTasks::~BackgroundTasks() {
    set_wake({});
}

void BackgroundTasks::set_wake(std::function<void()> wake) {
    const std::lock_guard lock(inbox_->mutex);
    inbox_->wake = std::move(wake);
}

Result<> BackgroundTasks::start(std::function<Finish()> work) {
    TRY(context_.start_thread([inbox = inbox_, work = std::move(work)] {
        try {
            inbox->put(work());
        } catch (...) {
            inbox->put({});
            throw;  // the context logs it
        }
    }));
    ++running_;
    return {};
}

void BackgroundTasks::take_results() {
    std::vector<Finish> results;
    {
        const std::lock_guard lock(inbox_->mutex);
        results.swap(inbox_->results);
    }
    for (const Finish& finish : results) {
        --running_;
        if (finish) finish();
    }
}

}  // namespace lumora::gui
