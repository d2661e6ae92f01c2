#include "platform/memory.h"

#include <malloc.h>

namespace lumora {

void release_unused_memory() {
    malloc_trim(0);
}

}  // namespace lumora
