#pragma once

#include <cstdint>

#include "base/result.h"

namespace lumora {

// Takes from this process what it doesn't need to read a file and answer on its standard
// output: creating, changing and removing files, terminals and other devices, sockets, other
// processes, and memory beyond `max_memory` bytes (allocations then fail). It can still read
// whatever its user can. There is no way back. Threads started
// later are bound as well, running ones are not: call it first.
[[nodiscard]] Result<> confine_process(std::uint64_t max_memory);

// Ends this process as soon as nobody can read its standard output any more, whatever it is
// busy with. Works for a pipe; does nothing for a file.
[[nodiscard]] Result<> exit_when_output_closes();

}  // namespace lumora
