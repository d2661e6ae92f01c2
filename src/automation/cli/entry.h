#pragma once

namespace lumora::cli {

// Does what the command line asks for and gives the exit status.
[[nodiscard]] int run_program(int argc, char** argv);

}  // namespace lumora::cli
