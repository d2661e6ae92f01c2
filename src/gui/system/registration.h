#pragma once

#include <filesystem>

namespace lumora::gui {

// Puts the program among those that the desktop offers to open scans and PDFs with; what they open
// with by default stays as it is. `data` is the user's folder for that (XDG_DATA_HOME), `program` what
// is to be started. Writes only what differs, so a program that was moved is found again. True when
// something was written.
bool register_program(const std::filesystem::path& data, const std::filesystem::path& program);

// The same for this program and user, unless it is installed for everybody. It may wait for the disk, so any
// thread may do it.
void register_this_program();

}  // namespace lumora::gui
