#pragma once

#include <fmt/format.h>

#include <cstdio>

namespace lumora::cli {

// One line on standard output, at once: progress must show in pipes and logs too.
template <typename... Args>
void print_line(fmt::format_string<Args...> text, Args&&... args) {
    fmt::print(stdout, "{}\n", fmt::format(text, std::forward<Args>(args)...));
    std::fflush(stdout);
}

template <typename... Args>
void print_error(fmt::format_string<Args...> text, Args&&... args) {
    fmt::print(stderr, "{}\n", fmt::format(text, std::forward<Args>(args)...));
}

}  // namespace lumora::cli
