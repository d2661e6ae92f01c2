#pragma once

#include <expected>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace lumora {

// A failure as a value. `message` is Vietnamese and ready to show to the user;
// `causes` hold what lay beneath it, the nearest first.
struct Error {
    std::string message;
    std::vector<std::string> causes;
    bool missing_file = false;     // the failure is that a file does not exist
    bool invalid_content = false;  // the file was read, but what it holds is of no use
    bool cancelled = false;        // nothing went wrong: the result is no longer wanted

    Error() = default;
    explicit Error(std::string text) : message(std::move(text)) {}
    Error(std::string text, const Error& cause);

    [[nodiscard]] bool is_not_found() const { return missing_file; }

    // The message with every cause after ": ".
    [[nodiscard]] std::string with_causes() const;
};

template <typename T = void>
using Result = std::expected<T, Error>;

[[nodiscard]] inline std::unexpected<Error> fail(std::string message) {
    return std::unexpected(Error(std::move(message)));
}

// Puts a line of context above the error that a lower call returned.
[[nodiscard]] inline std::unexpected<Error> fail(std::string message, const Error& cause) {
    return std::unexpected(Error(std::move(message), cause));
}

// What the system says of `code` (an errno value), as an Error.
[[nodiscard]] Error system_error(int code);

}  // namespace lumora

// Gives the value, or returns the error from the enclosing function. One a statement, and not among the
// members of a braced list: g++ 12 never destroys those before it when the function returns there.
#define TRY(expression)                                            \
    __extension__({                                                \
        auto try_result = (expression);                            \
        if (!try_result) [[unlikely]]                              \
            return std::unexpected(std::move(try_result).error()); \
        *std::move(try_result);                                    \
    })
