#include "automation/cli/progress.h"

#include <unistd.h>

#include <condition_variable>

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

Working::Working(std::string what) {
    if (isatty(STDERR_FILENO) != 1) return;
    thread_ = std::jthread([what = std::move(what)](const std::stop_token& stop) {
        std::mutex mutex;
        std::condition_variable_any stopped;
        std::unique_lock lock(mutex);
        bool shown = false;
        for (int seconds = 1;
             !stopped.wait_for(lock, stop, std::chrono::seconds(1), [&] { return stop.stop_requested(); });
             ++seconds) {
            if (seconds < 2) continue;
            shown = true;
            print_text(stderr, fmt::format("\r{} ({} giây)\x1b[K", what, seconds));
        }
        if (shown) print_text(stderr, "\r\x1b[K");
    });
}

}  // namespace lumora::cli
