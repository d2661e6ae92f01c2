#include "platform/become_program.h"

#include <unistd.h>

#include <cerrno>

#include "platform/files.h"

namespace lumora {

Error become_program(const std::string& name, std::vector<std::string> arguments) {
    arguments.insert(arguments.begin(), (executable_folder() / name).string());
    std::vector<char*> pointers;
    for (std::string& argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    execv(pointers.front(), pointers.data());
    return {arguments.front(), system_error(errno)};
}

}  // namespace lumora
