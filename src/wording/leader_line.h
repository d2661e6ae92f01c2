#pragma once

#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

// Rows of dots and other signs in a line of text. Ranges go from the first sign to behind the last one.
namespace lumora::wording {

struct TextRange {
    std::size_t begin = 0;
    std::size_t end = 0;
    bool operator==(const TextRange&) const = default;
};

// The dots between a title and its page in a table of contents: "Chương 1 ........ 5".
[[nodiscard]] std::optional<TextRange> find_entry_leader(std::string_view text);

// The dots and underscores that await writing: "Họ và tên: ........ Lớp: ____". Those within a word, as in
// "......./20...", are part of the text.
[[nodiscard]] std::vector<TextRange> find_blanks(std::string_view text);

// Whether a line is nothing but such a row.
[[nodiscard]] bool is_blank_line(std::string_view text);
// Or little else: dirt may have been read into it, "......._A".
[[nodiscard]] bool is_mostly_blank(std::string_view text);

// Whether the text begins with a box to tick: "☐ Nam", "☒ Nữ".
[[nodiscard]] bool begins_option(std::string_view text);

// Whether the line parts two texts or ends one: "* * *", "-----", "---- HẾT ----", "_____o0o_____".
[[nodiscard]] bool parts_texts(std::string_view text);

}  // namespace lumora::wording
