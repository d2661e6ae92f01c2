#pragma once

// Before a function whose loops pass over whole pictures: it is compiled for older and for newer
// processors, and the program takes what the present one can do. Results are the same.
#if defined(__x86_64__) && defined(__gnu_linux__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__)
#define LUMORA_WIDE_LOOPS __attribute__((target_clones("arch=x86-64-v4", "avx2", "default")))
#else
#define LUMORA_WIDE_LOOPS
#endif
