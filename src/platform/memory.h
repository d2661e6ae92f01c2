#pragma once

namespace lumora {

// Gives memory that was freed back to the system. After a run over many pages that is several
// hundred megabytes, which the allocator would keep.
void release_unused_memory();

}  // namespace lumora
