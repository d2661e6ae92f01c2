#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

namespace lumora::layout {

// Where the national motto ("CỘNG HÒA ...") begins within a line that holds something else
// before it: a byte position of `text`, never 0.
//
// Running text that only names the state ("... Hiến pháp nước Cộng hòa xã hội ...") has none.
[[nodiscard]] std::optional<std::size_t> find_motto_after_text(std::string_view text);

}  // namespace lumora::layout
