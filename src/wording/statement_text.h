#pragma once

#include <string_view>

// What single texts of a financial statement are: the borderless tables have no rules, so
// their rows are told apart by words. Keywords match with their diacritics only.
namespace lumora::wording {

// A word such as "15%".
[[nodiscard]] bool is_percent_word(std::string_view word);

// An amount or a percentage among the words of the text.
[[nodiscard]] bool has_amount(std::string_view text);

// "-", "–" or "—": nil in a column of amounts.
[[nodiscard]] bool is_dash(std::string_view text);

// "VND", "(USD)", "TỶ ĐỒNG", "%".
[[nodiscard]] bool is_unit_label(std::string_view text);

// "(*) ...", "(a) ...".
[[nodiscard]] bool is_note_marker(std::string_view text);

// "1. Tiền", "IV. Hàng tồn kho".
[[nodiscard]] bool is_numbered_heading(std::string_view text);

// A line code ("110") or a note reference ("V.01").
[[nodiscard]] bool is_code_or_note_reference(std::string_view text);

[[nodiscard]] bool starts_with_lowercase(std::string_view text);

// Whether a row label opens an item of its own rather than going on with the label above.
[[nodiscard]] bool starts_new_item(std::string_view text);

// "Người lập biểu", "Kế toán trưởng" and the like.
[[nodiscard]] bool has_signature_role(std::string_view text);

// "ngày 25 tháng 3 năm 2024", also with the numbers left open.
[[nodiscard]] bool has_written_date(std::string_view text);

// The name of a company or bank, as letterheads have it.
[[nodiscard]] bool starts_with_organisation(std::string_view folded_text);

// These two take a folded text.
[[nodiscard]] bool has_column_header_word(std::string_view folded_text);
[[nodiscard]] bool has_header_block_word(std::string_view folded_text);

// The following take a folded text, too.

// "MÃ SỐ", "THUYẾT MINH", "VND" and the like, alone: the head of a narrow column.
[[nodiscard]] bool is_code_heading(std::string_view folded_text);

// What stands above a financial statement, such as "MẪU SỐ B 01", or names its period.
[[nodiscard]] bool is_statement_caption(std::string_view folded_text);
[[nodiscard]] bool opens_period(std::string_view folded_text);

// "ĐỊA CHỈ: ...": the particulars of a person or a company.
[[nodiscard]] bool labels_particulars(std::string_view folded_text);

}  // namespace lumora::wording
