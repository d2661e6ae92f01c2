#pragma once

#include <string_view>

// Where sentences begin and end, as far as signs and small words tell.
namespace lumora::wording {

// With a full stop, a colon or the like, also before closing quotation marks. An empty text ends none.
[[nodiscard]] bool ends_sentence(std::string_view text);

// With a capital, a number or an e-mail address, also in brackets or quotation marks: "(2) Ghi tên cơ quan".
[[nodiscard]] bool begins_anew(std::string_view text);

// With a word or a comma that something must follow: "Phạm vi của".
[[nodiscard]] bool breaks_off(std::string_view text);

// An entry of a form, with what it is about before a colon: "Địa chỉ: số 5 phố Huế".
[[nodiscard]] bool is_labelled_entry(std::string_view text);

}  // namespace lumora::wording
