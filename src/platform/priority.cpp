#include "platform/priority.h"

#include <unistd.h>

#include <atomic>

namespace lumora {
namespace {

constexpr int step_back = 5;  // a third of the share of others who want the same core

std::atomic<bool> has_window = false;

}  // namespace

void put_window_first() {
    has_window = true;
}

bool is_window_first() {
    return has_window;
}

void work_behind_window() {
    if (has_window) (void)!nice(step_back);  // of the calling thread alone
}

}  // namespace lumora
