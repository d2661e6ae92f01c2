#pragma once

#include <string>
#include <string_view>

// Vietnamese is spelled in two ways: "hoá" and "hóa", "Uỷ ban" and "Ủy ban" are the same words.
namespace lumora::wording {

// In small letters, and with the tone of "hoá" where "hóa" has it.
[[nodiscard]] std::string usual_spelling(std::string_view text);

// The same in capitals: what all phrases are compared with. "Cộng hoà" becomes "CỘNG HÒA". A text
// in capitals keeps its length in bytes.
[[nodiscard]] std::string folded(std::string_view text);

}  // namespace lumora::wording
