#pragma once

#include <string_view>

namespace lumora {

// Files in the temporary folder. They explain what went wrong after the program has gone.
inline constexpr std::string_view program_event_log = "orvi_screen_capture.log";
inline constexpr std::string_view updater_event_log = "orvi_updater.log";

// Adds one line to such a file, which begins anew when it has grown long. Never fails.
void append_event_log(std::string_view file_name, std::string_view event, std::string_view detail);

}  // namespace lumora
