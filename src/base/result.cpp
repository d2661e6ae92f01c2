#include "base/result.h"

#include <cerrno>
#include <system_error>

namespace lumora {

Error::Error(std::string text, const Error& cause)
    : message(std::move(text)), missing_file(cause.missing_file), invalid_content(cause.invalid_content) {
    causes.reserve(cause.causes.size() + 1);
    causes.push_back(cause.message);
    causes.insert(causes.end(), cause.causes.begin(), cause.causes.end());
}

std::string Error::with_causes() const {
    std::string text = message;
    for (const auto& cause : causes) text += ": " + cause;
    return text;
}

Error system_error(int code) {
    Error error(std::generic_category().message(code));
    error.missing_file = code == ENOENT;
    return error;
}

}  // namespace lumora
