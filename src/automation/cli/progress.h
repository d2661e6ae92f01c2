#pragma once

#include <chrono>
#include <cstddef>
#include <mutex>
#include <string>
#include <thread>

namespace lumora::cli {

// Tells on a terminal how far long work has come. Prints nothing within the first two seconds, and
// nothing at all into files and pipes. Any thread may call it.
class Progress {
  public:
    explicit Progress(std::string what, std::size_t total);
    ~Progress();  // clears its line
    Progress(const Progress&) = delete;
    Progress& operator=(const Progress&) = delete;

    void advance();

  private:
    using Clock = std::chrono::steady_clock;

    std::mutex mutex_;
    std::string what_;
    std::size_t done_ = 0;
    std::size_t total_;
    bool terminal_;
    bool shown_ = false;
    Clock::time_point start_ = Clock::now();
};

// The same for work that can't be counted: tells how long it has been going on.
class Working {
  public:
    explicit Working(std::string what);

  private:
    std::jthread thread_;  // clears its line at the end
};

}  // namespace lumora::cli
