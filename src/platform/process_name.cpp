#include "platform/process_name.h"

#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <sstream>

#include "platform/files.h"

namespace lumora {

std::string process_name(int number) {
    auto file = open_regular_file_limited(fmt::format("/proc/{}/stat", number), mebibyte);
    const std::string status =
        file ? read_file(std::move(*file), mebibyte).value_or(std::string()) : std::string();
    // The name in brackets may hold blanks; the time is the twentieth field after it.
    std::istringstream fields(status.substr(std::min(status.rfind(')'), status.size() - 1) + 1));
    std::string field;
    fields >> field;
    if (field == "Z") return {};  // it has ended, and who started it has not asked how
    for (int i = 1; i < 20; ++i) fields >> field;
    return fmt::format("{}-{}", number, field);
}

const std::string& own_process_name() {
    static const std::string name = process_name(getpid());
    return name;
}

bool is_other_process(std::string_view name) {
    int number = 0;
    std::from_chars(name.data(), name.data() + name.size(), number);
    return number > 0 && name != own_process_name() && name == process_name(number);
}

}  // namespace lumora
