#include "jobs/job_registry.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

TEST(JobRegistry, EndsAJobByItsFlagThenByItsSuccess) {
    struct Case {
        bool cancelled;
        bool success;
        JobStatus status;
    };
    for (const auto& c : {Case{false, true, JobStatus::Done},
                          {false, false, JobStatus::Failed},
                          {true, true, JobStatus::Cancelled}}) {
        JobRegistry jobs;
        const CancelFlag cancel = jobs.create_job("a", 5);
        jobs.update_job_progress("a", 2, 4);
        if (c.cancelled) {
            EXPECT_TRUE(jobs.cancel_job("a"));
            EXPECT_TRUE(*cancel);
        }
        EXPECT_EQ(jobs.get_job_snapshot("a")->status, JobStatus::Running);
        jobs.report_failure("a", 3, "hỏng");
        jobs.finish_job("a", c.success);
        EXPECT_EQ(jobs.get_job_snapshot("a"), (JobSnapshot{"a", c.status, 2, 5, 4, {{3, "hỏng"}}}));
        EXPECT_FALSE(jobs.cancel_job("a"));
    }
}

TEST(JobRegistry, KeepsTheFlagOfAReplacedJobApart) {
    JobRegistry jobs;
    const CancelFlag old = jobs.create_job("a", 1);
    jobs.create_job("a", 1);
    EXPECT_TRUE(jobs.cancel_job("a"));
    EXPECT_FALSE(*old);
    EXPECT_FALSE(jobs.cancel_job("b"));
}

}  // namespace
}  // namespace lumora
