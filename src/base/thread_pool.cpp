#include "base/thread_pool.h"

#include <algorithm>
#include <exception>
#include <system_error>
#include <tuple>
#include <utility>

#include "base/priority.h"

namespace lumora {
namespace {

thread_local int depth = 0;  // of the items that this thread is in

}  // namespace

struct ThreadPool::Call {
    std::size_t count;
    const std::function<void(std::size_t)>& work;
    const Task& task;
    int depth;
    std::size_t next = 0;
    std::size_t running = 0;
    std::exception_ptr failure;
    std::condition_variable ended;  // the last running item

    [[nodiscard]] bool has_items() const { return next < count && !failure && !task.cancelled(); }
    [[nodiscard]] bool is_urgent() const { return task.urgency == Urgency::Editor; }
};

ThreadPool::~ThreadPool() {
    {
        const std::lock_guard lock(mutex_);
        ending_ = true;
    }
    changed_.notify_all();
}

// With fewer threads than wanted, or none, the work takes longer.
void ThreadPool::start_threads() {
    try {
        while (threads_.size() < size_) threads_.emplace_back([this] { serve(); });
    } catch (const std::system_error&) {
        size_ = threads_.size();
    }
}

// The call whose next item a thread should do; null: none. `own` is the call that the thread
// itself waits for: it leaves that only for the editor.
ThreadPool::Call* ThreadPool::choose(const Call* own) {
    Call* best = nullptr;
    const auto rank = [](const Call& call) {
        return std::tuple(!call.is_urgent(), call.depth, call.running);
    };
    for (Call* call : calls_) {
        if (!call->has_items()) continue;
        if (own && call != own && (own->is_urgent() || !call->is_urgent())) continue;
        if (!best || rank(*call) < rank(*best)) best = call;
    }
    return best;
}

void ThreadPool::run_item(Call& call, std::unique_lock<std::mutex>& lock) {
    const std::size_t item = call.next++;
    ++call.running;
    lock.unlock();
    std::exception_ptr failure;
    const int outside = std::exchange(depth, call.depth + 1);
    try {
        call.work(item);
    } catch (...) {
        failure = std::current_exception();
    }
    depth = outside;
    lock.lock();
    if (failure && !call.failure) call.failure = failure;
    if (--call.running == 0) call.ended.notify_all();
}

void ThreadPool::serve() {
    work_behind_window();
    std::unique_lock lock(mutex_);
    while (!ending_) {
        if (Call* call = choose(nullptr)) {
            run_item(*call, lock);
        } else {
            ++idle_;
            changed_.wait(lock);
            --idle_;
        }
    }
}

void ThreadPool::for_each(std::size_t count, const std::function<void(std::size_t)>& work, const Task& task) {
    Call call{count, work, task, depth};
    std::unique_lock lock(mutex_);
    if (count > 1) {
        start_threads();
        for (std::size_t i = std::min(count - 1, idle_); i > 0; --i) changed_.notify_one();
    }
    calls_.push_back(&call);
    while (call.has_items()) {
        Call* const chosen = choose(&call);
        if (!chosen) break;  // cancelled just now
        run_item(*chosen, lock);
    }
    call.ended.wait(lock, [&] { return call.running == 0; });
    std::erase(calls_, &call);
    if (call.failure) std::rethrow_exception(call.failure);
}

}  // namespace lumora
