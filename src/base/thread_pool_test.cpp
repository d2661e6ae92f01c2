#include "base/thread_pool.h"

#include <gtest/gtest.h>

#include <algorithm>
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
    constexpr int items = 40, threads = 4, wanted_help = 15;
    ThreadPool pool(2);
    const Task run{.pool = &pool};
    std::atomic<int> rows = 0, begun = 0, late_rows = 0;
    std::jthread document([&] {
        run.for_each(6, [&](std::size_t) {
            run.for_each(20, [&](std::size_t) {
                // With fewer items begun than that, some still wait for a thread.
                const int now = begun;
                late_rows += now > 0 && now < items - threads;
                std::this_thread::sleep_for(2ms), ++rows;
            });
        });
    });
    while (rows < 5) std::this_thread::sleep_for(1ms);
    std::atomic<int> helpers = 0;
    int own_items = 0;
    const auto own = std::this_thread::get_id();
    const auto deadline = std::chrono::steady_clock::now() + 10s;
    Task{.pool = &pool, .urgency = Urgency::Editor}.for_each(items, [&](std::size_t) {
        ++begun;
        std::this_thread::sleep_for(2ms);
        if (std::this_thread::get_id() != own) {
            ++helpers;
            return;
        }
        // The others may be slow to get a core.
        const int expected = std::min(++own_items, wanted_help);
        while (helpers < expected && std::chrono::steady_clock::now() < deadline)
            std::this_thread::sleep_for(1ms);
    });
    EXPECT_GE(helpers, wanted_help);
    EXPECT_LT(late_rows, threads) << "the run waits meanwhile, but for what was chosen before";
}

}  // namespace
}  // namespace lumora
