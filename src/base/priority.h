#pragma once

namespace lumora {

// For a program with a window, before it begins any work: threads of long work leave the processor to the
// window's own, which needs it for moments only. On an idle machine they are as fast as ever.
void put_window_first();
[[nodiscard]] bool is_window_first();

// What a thread of long work calls when it starts. Threads that it starts take after it.
void work_behind_window();

}  // namespace lumora
