#include "command/page_queue.h"

#include <gtest/gtest.h>

namespace lumora::command {
namespace {

class PageQueueTest : public testing::Test {
  protected:
    std::pair<std::uint64_t, std::uint64_t> progress() {
        const auto job = jobs_.get_job_snapshot(id_).value();
        return {job.done, job.current};
    }

    const std::string id_ = "job";
    const std::vector<std::uint64_t> pages_ = {4, 5, 6};
    JobRegistry jobs_;
    CancelFlag cancel_ = jobs_.create_job(id_, pages_.size());
    PageQueue queue_{jobs_, id_, pages_, *cancel_};
};

using Progress = std::pair<std::uint64_t, std::uint64_t>;

TEST_F(PageQueueTest, ReportsInOrderWhatEndsInAny) {
    for (std::size_t i = 0; i < 3; ++i) EXPECT_EQ(queue_.take(), i);
    EXPECT_FALSE(queue_.take());
    EXPECT_EQ(progress(), Progress(0, 4));
    queue_.finish(1, true);
    EXPECT_EQ(progress(), Progress(0, 4));
    queue_.finish(0, true);
    EXPECT_EQ(progress(), Progress(2, 6));
    queue_.finish(2, true);
    EXPECT_EQ(progress(), Progress(3, 6));
    EXPECT_TRUE(queue_.all_done());
}

TEST_F(PageQueueTest, CountsNoFailedPage) {
    for (std::size_t i = 0; i < 3; ++i) queue_.finish(queue_.take().value(), i != 1);
    EXPECT_EQ(progress(), Progress(2, 6));
    EXPECT_FALSE(queue_.all_done());
}

TEST_F(PageQueueTest, FinishesWhatItHasBegunOnceCancelled) {
    EXPECT_EQ(queue_.take(), 0u);
    *cancel_ = true;
    EXPECT_FALSE(queue_.take());
    queue_.finish(0, true);
    EXPECT_EQ(progress(), Progress(1, 4));
}

}  // namespace
}  // namespace lumora::command
