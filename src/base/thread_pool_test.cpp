#include "base/thread_pool.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <stdexcept>

namespace lumora {
namespace {

using namespace std::chrono_literals;

TEST(ThreadPool, DoesEveryItemOnceAlsoWhenCallsAreNested) {
    for (const std::size_t threads : {0, 3}) {
        ThreadPool pool(threads);
        const Task task{.pool = &pool};
        std::atomic<int> done[12][20] = {};
        task.for_each(12, [&](std::size_t i) { task.for_each(20, [&](std::size_t k) { ++done[i][k]; }); });
        for (const auto& row : done)
            for (const auto& count : row) EXPECT_EQ(count, 1);
    }
}

TEST(ThreadPool, AnExceptionComesOutAndACancelledCallBeginsNoMore) {
    ThreadPool pool(2);
    EXPECT_THROW(Task{.pool = &pool}.for_each(50, [](std::size_t) { throw std::runtime_error("x"); }),
                 std::runtime_error);
    std::atomic<bool> cancel = false;
    std::atomic<int> done = 0;
    const Task task{.cancel = &cancel, .pool = &pool};
    task.for_each(1000, [&](std::size_t) { ++done, cancel = true; });
    EXPECT_LE(done, 3);
    EXPECT_TRUE(task.go_on().error().cancelled);
}

// All threads are deep in pages when the editor asks for a line: it comes before the next row of
// any page, though only one thread asks.
TEST(ThreadPool, TheEditorComesFirst) {
    ThreadPool pool(2);
    const Task run{.pool = &pool};
    std::atomic<int> rows = 0;
    std::jthread document([&] {
        run.for_each(6, [&](std::size_t) {
            run.for_each(20, [&](std::size_t) { std::this_thread::sleep_for(2ms), ++rows; });
        });
    });
    while (rows < 5) std::this_thread::sleep_for(1ms);
    const int before = rows;
    std::atomic<int> helpers = 0;
    const auto own = std::this_thread::get_id();
    Task{.pool = &pool, .urgency = Urgency::Editor}.for_each(40, [&](std::size_t) {
        std::this_thread::sleep_for(2ms);
        helpers += std::this_thread::get_id() != own;
    });
    EXPECT_GE(helpers, 15);
    EXPECT_LE(rows - before, 12) << "the run waits meanwhile";
}

}  // namespace
}  // namespace lumora
