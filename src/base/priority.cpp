#include "base/priority.h"

#include <sys/resource.h>

#include <atomic>

namespace lumora {
namespace {

constexpr int step_back = 5;  // a third of the share of others who want the same core

constexpr int no_window = -100;  // nicer is everything

std::atomic<int> behind_window = no_window;  // how nice threads of long work are

// Of the calling thread alone.
int niceness() {
    return getpriority(PRIO_PROCESS, 0);
}

}  // namespace

void put_window_first() {
    behind_window = niceness() + step_back;
}

bool is_window_first() {
    return behind_window != no_window;
}

void work_behind_window() {
    if (behind_window > niceness()) (void)setpriority(PRIO_PROCESS, 0, behind_window);
}

}  // namespace lumora
