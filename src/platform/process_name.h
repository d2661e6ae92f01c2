#pragma once

#include <string>
#include <string_view>

// Names for what a process leaves in folders that several work in. Numbers of processes are used again, so
// the time at which one began belongs to its name: "12345-678901".
namespace lumora {

[[nodiscard]] std::string process_name(int number);
[[nodiscard]] const std::string& own_process_name();

// Whether the name is that of another process, which still runs.
[[nodiscard]] bool is_other_process(std::string_view name);

}  // namespace lumora
