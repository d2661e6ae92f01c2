#pragma once

#include <string_view>

namespace lumora::updater {

// One line in orvi_updater.log in the temporary folder, where an update that went wrong can still be
// explained after the program has gone. Never fails.
void append_updater_log(std::string_view event, std::string_view detail);

}  // namespace lumora::updater
