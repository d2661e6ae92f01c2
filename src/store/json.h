#pragma once

// For .cpp files only: the JSON type that keeps keys in order and prints floats as
// short as they are (0.6, not 0.6000000238418579), and ways into it that don't throw.

#include <cmath>
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>

#include "base/result.h"

namespace lumora {

using Json = nlohmann::basic_json<nlohmann::ordered_map, std::vector, std::string, bool, std::int64_t,
                                  std::uint64_t, float>;

inline float json_float(float value) {
    return std::isfinite(value) ? value : 0.0f;
}

// Text that is not UTF-8 is written with replacement characters.
inline std::string dump_json(const Json& json, int indent = -1) {
    return json.dump(indent, ' ', false, Json::error_handler_t::replace);
}

// What went wrong in reading `text`, for whoever wrote the file.
[[nodiscard]] std::string explain_json_error(const std::exception& error, std::string_view text);

// Parses and hands the value to `read`; what either throws becomes an error.
template <typename Read>
auto read_json(std::string_view text, Read read) -> Result<decltype(read(std::declval<const Json&>()))> {
    try {
        return read(Json::parse(text));
    } catch (const std::exception& error) {
        return fail(explain_json_error(error, text));
    }
}

}  // namespace lumora
