#include "platform/become_program.h"

#include <unistd.h>

#include <cerrno>
#include <cstdlib>

#include "platform/files.h"

namespace lumora {

Error become_program(const std::string& name, std::vector<std::string> arguments) {
    arguments.insert(arguments.begin(), (executable_folder() / name).string());
    std::vector<char*> pointers;
    for (std::string& argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    // A library for matrices, which OpenCV brings along, starts a thread for each processor. We never need
    // them, and they take a sixth of the time of a run by asking for work.
    setenv("OPENBLAS_NUM_THREADS", "1", 0);
    execv(pointers.front(), pointers.data());
    return {arguments.front(), system_error(errno)};
}

}  // namespace lumora
