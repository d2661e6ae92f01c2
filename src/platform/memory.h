#pragma once

namespace lumora {

// To be called before the program's threads start: they share one store then, which keeps what was freed for
// the next picture. Else each thread has one to itself, and a run over many pages takes a third more memory.
void set_up_memory();

// Around a run over many pages. Each page needs the same large buffers again: to give every one
// back and fetch it anew, empty, costs up to a tenth of the run's time. So freed memory, several
// hundred megabytes, stays with the program until the run has ended. Room for `expected` bytes is
// reserved in large pages; what is never used takes no memory. Other threads fetch `soon` bytes of it at
// once, and what the pictures of a page take.
void keep_freed_memory(int expected = 1 << 30, int soon = 0);
void release_freed_memory();

}  // namespace lumora
