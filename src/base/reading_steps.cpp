#include "base/reading_steps.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

namespace lumora {
namespace {

std::vector<std::string> steps_left_out() {
    const char* const value = std::getenv("LUMORA_LEAVE_OUT");
    std::vector<std::string> names;
    for (std::string_view rest = value ? value : ""; !rest.empty();) {
        const std::size_t end = std::min(rest.find(','), rest.size());
        names.emplace_back(rest.substr(0, end));
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return names;
}

}  // namespace

bool takes_step(std::string_view name) {
    static const std::vector<std::string> left_out = steps_left_out();
    return left_out.empty() || std::ranges::find(left_out, name) == left_out.end();
}

}  // namespace lumora
