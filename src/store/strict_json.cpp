#include "store/strict_json.h"

#include <algorithm>
#include <set>
#include <vector>

#include "base/text.h"

namespace lumora {

Json parse_strict_json(std::string_view text) {
    if (text.starts_with("\xEF\xBB\xBF")) throw std::invalid_argument("expected value at line 1 column 1");
    std::vector<std::set<std::string>> keys;  // of the objects that are open
    const auto check = [&](int /*depth*/, Json::parse_event_t event, Json& parsed) {
        if (event == Json::parse_event_t::object_start) keys.emplace_back();
        if (event == Json::parse_event_t::object_end) keys.pop_back();
        if (event == Json::parse_event_t::key && !keys.back().insert(parsed.get<std::string>()).second)
            throw std::invalid_argument("duplicate field `" + parsed.get<std::string>() + "`");
        return true;
    };
    return Json::parse(text, check);
}

NamedVariant read_named_variant(const Json& json) {
    if (json.is_string()) return {json.get<std::string>(), nullptr};
    if (!json.is_object() || json.size() != 1)
        throw std::invalid_argument("invalid value, expected a name or an object with a single key");
    return {json.begin().key(), &json.begin().value()};
}

std::size_t read_unit_variant(const Json& json, std::span<const std::string_view> names) {
    const NamedVariant variant = read_named_variant(json);
    const auto found = std::ranges::find(names, variant.name);
    if (found == names.end())
        throw std::invalid_argument("unknown variant `" + variant.name + "`, expected one of " +
                                    join({names.begin(), names.end()}, ", "));
    if (variant.value && !variant.value->is_null())
        throw std::invalid_argument("invalid value for `" + variant.name + "`, expected null");
    return static_cast<std::size_t>(found - names.begin());
}

}  // namespace lumora
