#include "automation/command_line/progress.h"

#include <unistd.h>

#include <chrono>
#include <condition_variable>
#include <mutex>

#include "automation/command_line/console.h"

namespace lumora::cli {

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
