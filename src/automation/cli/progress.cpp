#include "automation/cli/progress.h"

#include <unistd.h>

#include "automation/cli/console.h"

namespace lumora::cli {

Progress::Progress(std::string what, std::size_t total)
    : what_(std::move(what)), total_(total), terminal_(isatty(STDERR_FILENO) == 1) {}

Progress::~Progress() {
    if (shown_) print_text(stderr, "\r\x1b[K");
}

void Progress::advance() {
    const std::lock_guard lock(mutex_);
    ++done_;
    if (!terminal_ || done_ == total_ || Clock::now() - start_ < std::chrono::seconds(2)) return;
    shown_ = true;
    print_text(stderr, fmt::format("\r{}: {}/{}\x1b[K", what_, done_, total_));
}

}  // namespace lumora::cli
