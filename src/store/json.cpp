#include "store/json.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"

namespace lumora {

std::string explain_json_error(const std::exception& error, std::string_view text) {
    const auto* slip = dynamic_cast<const Json::parse_error*>(&error);
    if (!slip) return dynamic_cast<const Json::exception*>(&error) ? "có giá trị sai kiểu" : error.what();
    const std::string_view before = text.substr(0, std::max(slip->byte, std::size_t{1}) - 1);
    const std::string_view row = before.substr(before.rfind('\n') + 1);
    const bool is_utf8 = !std::string_view(slip->what()).contains("ill-formed UTF-8");
    return fmt::format("{} gần dòng {}, cột {}",
                       is_utf8 ? "sai cú pháp JSON (dấu phẩy, ngoặc hoặc nháy kép)" : "chữ không phải UTF-8",
                       1 + std::ranges::count(before, '\n'), 1 + count_characters(row));
}

}  // namespace lumora
