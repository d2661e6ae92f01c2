#pragma once

#include <atomic>

namespace lumora {

// True once somebody asked the program to end: with Ctrl+C, as a service, or by closing its terminal. Until
// the first call the program ends at once; a second request always ends it.
[[nodiscard]] const std::atomic<bool>& interrupt_requested();

// Called in the same moment, within the signal: only what a signal handler may do. Null: nothing.
void on_interrupt(void (*call)());

}  // namespace lumora
