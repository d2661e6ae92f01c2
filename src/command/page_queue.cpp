#include "command/page_queue.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/log.h"

namespace lumora::command {

std::optional<std::size_t> PageQueue::take() {
    const std::lock_guard lock(mutex_);
    if (taken_ == pages_.size() || stopped_) return std::nullopt;
    if (cancel_) {
        stopped_ = true;
        log(LogLevel::Info, "lumora_ocr::command", fmt::format("Job {} đã bị hủy bởi người dùng", job_id_));
        return std::nullopt;
    }
    if (taken_++ == passed_) report();
    return taken_ - 1;
}

void PageQueue::finish(std::size_t position, bool success) {
    const std::lock_guard lock(mutex_);
    outcomes_[position] = success ? Outcome::Done : Outcome::Failed;
    if (position != passed_) return;
    for (; passed_ < taken_ && outcomes_[passed_] != Outcome::Open; ++passed_)
        done_ += outcomes_[passed_] == Outcome::Done;
    report();
}

void PageQueue::stop(const Error& reason) {
    const std::lock_guard lock(mutex_);
    stopped_ = true;
    stop_reason_ = reason;
}

bool PageQueue::all_done() {
    const std::lock_guard lock(mutex_);
    return done_ == pages_.size();
}

// The page being worked on is the first that has not ended; at the end the last one stays.
void PageQueue::report() {
    jobs_.update_job_progress(job_id_, done_, pages_[std::min(passed_, taken_ - 1)]);
}

}  // namespace lumora::command
