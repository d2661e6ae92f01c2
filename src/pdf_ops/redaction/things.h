#pragma once

#include <cstddef>
#include <string_view>

namespace lumora::pdf_ops {

// Whether the name that begins at `at` is that of a firm, an office, a place or a product, as the words
// before it say: "Công ty CP Xây dựng | Tân Hoàng Long", "Sân bay Quốc tế | Tân Sơn Nhất", "xi măng | Bút
// Sơn". `is_full`: it looks like that of a person, so that "Trưởng thôn | Lê Văn An" is one.
[[nodiscard]] bool names_thing(std::string_view text, std::size_t at, bool is_full = false);

// "Cơ sở nước đá Thành Công" among customers
[[nodiscard]] bool begins_with_house(std::string_view text);

// Whether the address that begins at `at` is nobody's home: "Ủy ban nhân dân | xã Láng Hạ", "Nhà văn hóa Lao
// động, | số 26 đường Quang Trung".
[[nodiscard]] bool is_address_of_thing(std::string_view text, std::size_t at);

}  // namespace lumora::pdf_ops
