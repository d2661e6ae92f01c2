#pragma once

#include "layout/wording/line_view.h"

// The wording of official letters and decisions.
namespace lumora::layout {

[[nodiscard]] bool is_subject_line(const TextFacts& text);          // "V/v ...", "Về việc ..."
[[nodiscard]] bool is_document_number_line(const TextFacts& text);  // "Số: 12/QĐ-UBND"
[[nodiscard]] bool is_document_type(const TextFacts& text);         // "QUYẾT ĐỊNH" and nothing else
[[nodiscard]] bool opens_salutation(const TextFacts& text);         // "Kính gửi"
[[nodiscard]] bool opens_closing(const TextFacts& text);            // "Trân trọng ..."

// Words of a block of signatures: the recipients, an office, a party to a contract.
[[nodiscard]] bool has_signature_cue(const TextFacts& text);

// Words of those who sign, for the right-hand column of such a block.
[[nodiscard]] bool has_signer_cue(const LineView& line);

// How a line is set in the two columns at the head of an official document.
struct HeaderLineStyle {
    bool bold = false;    // the national motto or an issuing body
    bool italic = false;  // a subject, or place and date
    std::uint64_t font_size = 24;
    bool operator==(const HeaderLineStyle&) const = default;
};

[[nodiscard]] HeaderLineStyle header_line_style(const TextFacts& text);

}  // namespace lumora::layout
