#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string_view>

#include "wording/text_facts.h"

// The wording of official letters, decisions and contracts. What people may write in two spellings
// or without marks counts in all of them.
namespace lumora::wording {

// The national motto: "Cộng hòa xã hội chủ nghĩa Việt Nam", "Độc lập - Tự do - Hạnh phúc".
[[nodiscard]] bool opens_motto(const TextFacts& text);             // its first line
[[nodiscard]] bool detect_national_header(const TextFacts& text);  // either line, or a part of it

// Where the motto begins within a line that holds something else before it: a byte position of
// `text`, never 0. Running text that only names the state ("... Hiến pháp nước Cộng hòa xã hội
// ...") has none.
[[nodiscard]] std::optional<std::size_t> find_motto_after_text(std::string_view text);

[[nodiscard]] bool is_subject_line(const TextFacts& text);          // "V/v ...", "Về việc ..."
[[nodiscard]] bool is_document_number_line(const TextFacts& text);  // "Số: 12/QĐ-UBND"
[[nodiscard]] bool is_document_type(const TextFacts& text);         // "QUYẾT ĐỊNH" and nothing else
[[nodiscard]] bool names_date(const TextFacts& text);               // "... ngày 5 tháng 3 năm 2024"
[[nodiscard]] bool names_office(const TextFacts& text);             // "Ủy ban ...", "Công ty ..."
[[nodiscard]] bool surely_names_office(const TextFacts& text);      // not "Phòng bệnh", "Bộ phận"
[[nodiscard]] bool is_letterhead(const TextFacts& text);            // the motto, "Số: ...", "V/v", a date
[[nodiscard]] bool opens_salutation(const TextFacts& text);         // "Kính gửi"
[[nodiscard]] bool opens_closing(const TextFacts& text);            // "Trân trọng ..."
[[nodiscard]] bool opens_recipients(const TextFacts& text);         // "Nơi nhận:"
[[nodiscard]] bool opens_section(const TextFacts& text);            // "Điều 5", "Chương II"

// Lines that stand alone wherever they are centred: the motto, an article, the addressee. `next` is
// the line after it, if any.
[[nodiscard]] bool is_heading_phrase(const TextFacts& text, const TextFacts* next);

// Whether the lines in a frame are those of a rubber stamp: "CÔNG VĂN ĐẾN", "SAO Y BẢN CHÍNH", "ĐẾN" beside
// "Số: ..." and "Ngày: ...".
[[nodiscard]] bool are_stamped(std::span<const TextFacts> lines);

// What a computer writes on a page that it signs or copies: "Ký bởi: ...", "20/02/2025 11:25:13".
[[nodiscard]] bool is_signing_note(const TextFacts& text);

// "Nguyễn Thị Lan", "BS. Trần Văn Bình": two to five words that each begin with a capital.
[[nodiscard]] bool is_persons_name(const TextFacts& text);

// "(Ký, ghi rõ họ tên)"
[[nodiscard]] bool asks_to_sign(const TextFacts& text);

// Words of a block of signatures: the recipients, an office, a party to a contract.
[[nodiscard]] bool has_signature_cue(const TextFacts& text);

// Words of those who sign, for the right-hand column of such a block.
[[nodiscard]] bool has_signer_cue(const TextFacts& text);

}  // namespace lumora::wording
