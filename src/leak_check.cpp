// What the leak check of the asan build leaves alone, in the program and in its tests.
#ifdef __SANITIZE_ADDRESS__

// ONNX Runtime drops a few bytes when the process ends. Libraries loaded at run time go by
// the descriptor that they were verified through.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:/proc/self/fd/\n";
}

extern "C" const char* __lsan_default_options() {
    return "print_suppressions=0";
}

#endif
