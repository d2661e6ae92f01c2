#pragma once

#include <string>
#include <thread>

namespace lumora::cli {

// Tells on a terminal how long work has been going on. Prints nothing within the first two seconds, and
// nothing at all into files and pipes.
class Working {
  public:
    explicit Working(std::string what);

  private:
    std::jthread thread_;  // clears its line at the end
};

}  // namespace lumora::cli
