#pragma once

#include <algorithm>
#include <condition_variable>
#include <cstddef>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "base/task.h"

namespace lumora {

// The threads that all long work of the process shares, so that two documents at once take no
// more cores than one. Calls may be nested: a page is an item of a run, its rows are items of
// the page.
//
// A thread without work takes an item of the editor first, then one of the outermost calls, and
// among equals one of the call that has the fewest threads. Before each item of its own a thread
// in the background also does what the editor waits for: never call this while holding a lock.
class ThreadPool {
  public:
    // Whoever calls works too: one more than there are cores, as one of them often waits, for a page of a
    // PDF or for the end of a call. They start with the first call.
    explicit ThreadPool(std::size_t threads = std::max(std::thread::hardware_concurrency(), 1u))
        : size_(threads) {}
    // No call may be running.
    ~ThreadPool();

    // See Task::for_each.
    void for_each(std::size_t count, const std::function<void(std::size_t)>& work, const Task& task);

  private:
    struct Call;

    void start_threads();
    void serve();
    [[nodiscard]] Call* choose(const Call* own);
    void run_item(Call& call, std::unique_lock<std::mutex>& lock);

    std::size_t size_;
    std::mutex mutex_;
    std::condition_variable changed_;  // a new call, or the end
    std::vector<Call*> calls_;         // each lives on the stack of its caller
    std::size_t idle_ = 0;             // threads that wait for one
    bool ending_ = false;
    std::vector<std::jthread> threads_;
};

}  // namespace lumora
