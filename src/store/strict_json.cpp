#include "store/strict_json.h"

#include <algorithm>
#include <set>
#include <vector>

#include "base/text.h"

namespace lumora {

Json parse_strict_json(std::string_view text) {
    if (text.starts_with("\xEF\xBB\xBF"))
        throw std::invalid_argument("đầu tệp có dấu BOM, hãy lưu lại dạng UTF-8 không có BOM");
    std::vector<std::set<std::string>> keys;  // of the objects that are open
    const auto check = [&](int /*depth*/, Json::parse_event_t event, Json& parsed) {
        if (event == Json::parse_event_t::object_start) keys.emplace_back();
        if (event == Json::parse_event_t::object_end) keys.pop_back();
        if (event == Json::parse_event_t::key && !keys.back().insert(parsed.get<std::string>()).second)
            throw std::invalid_argument("có hai `" + parsed.get<std::string>() + "`");
        return true;
    };
    return Json::parse(text, check);
}

NamedVariant read_named_variant(const Json& json) {
    if (json.is_string()) return {json.get<std::string>(), nullptr};
    if (!json.is_object() || json.size() != 1)
        throw std::invalid_argument("phải là một tên, hoặc {\"tên\": thiết lập}");
    return {json.begin().key(), &json.begin().value()};
}

void refuse_variant(const std::string& name, std::span<const std::string_view> names) {
    throw std::invalid_argument("không có `" + name + "`, chỉ có " +
                                join({names.begin(), names.end()}, ", "));
}

std::size_t read_unit_variant(const Json& json, std::span<const std::string_view> names) {
    const NamedVariant variant = read_named_variant(json);
    const auto found = std::ranges::find(names, variant.name);
    if (found == names.end()) refuse_variant(variant.name, names);
    if (variant.value && !variant.value->is_null())
        throw std::invalid_argument("`" + variant.name + "` không có thiết lập");
    return static_cast<std::size_t>(found - names.begin());
}

}  // namespace lumora
