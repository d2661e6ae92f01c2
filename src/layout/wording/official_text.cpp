/*
 * Tells the lines of official documents apart by fixed phrases. The phrases are compared with the
 * trimmed upper-case text, so the case of the input matters only where has_lower is asked. Limits
 * on the number of words keep longer sentences out of some tests.
 */
#include "layout/wording/official_text.h"

#include "base/phrases.h"
#include "layout/wording/heading_text.h"

namespace lumora::layout {

bool is_subject_line(const TextFacts& text) {
    if (starts_with_any(text.upper, {"V/V", "VỀ VIỆC"})) return true;
    // In capitals it is a title.
    return text.upper.starts_with("VỀ ") && text.has_lower;
}

bool is_document_number_line(const TextFacts& text) {
    // The blank or colon is part of the phrase, so "SỐ12" is no document number.
    return starts_with_any(text.upper, {"SỐ:", "SỐ ", "SO:"});
}

bool is_document_type(const TextFacts& text) {
    const Phrases types{"BÁO CÁO", "TỜ TRÌNH", "THÔNG BÁO", "CHỈ THỊ", "KẾ HOẠCH", "QUYẾT ĐỊNH"};
    // The whole text has to match, so a title that goes on after the type is not one.
    return std::ranges::find(types, text.upper) != types.end();
}

bool opens_salutation(const TextFacts& text) {
    return starts_with_any(text.upper, {"KÍNH GỬI", "KINH GUI"});
}

bool opens_closing(const TextFacts& text) {
    // The phrases may stand anywhere, so without the limit a long sentence of thanks in the body
    // would count.
    return text.words <= 10 && contains_any(text.upper, {"TRÂN TRỌNG", "CẢM ƠN", "CÁM ƠN"});
}

namespace {

// "Người lập biểu", "Kế toán trưởng", "(Ký, ghi rõ họ tên)": who signs forms and statements.
bool names_signer_of_form(const TextFacts& text) {
    return text.words <= 8 && starts_with_any(text.upper, {"NGƯỜI ", "KẾ TOÁN", "THỦ KHO", "THỦ QUỸ", "(KÝ"});
}

}  // namespace

bool has_signature_cue(const TextFacts& text) {
    return opens_recipients(text) || starts_with_any(text.upper, {"KT.", "TM."}) ||
           contains_any(text.upper, {"GIÁM ĐỐC", "THỦ TRƯỞNG", "CHỦ TỊCH", "BÊN A", "BÊN B"}) ||
           names_signer_of_form(text);
}

// Takes the view instead of the facts because "KT." and "TM." count only if the line is not
// indented, which trimmed text cannot show.
bool has_signer_cue(const LineView& line) {
    return contains_any(line.upper, {"THỦ TRƯỞNG", "GIÁM ĐỐC", "CHỦ TỊCH", "ĐẠI DIỆN", "NGƯỜI MUA",
                                     "NGƯỜI BÁN", "BÊN A", "BÊN B"}) ||
           (!line.indented && starts_with_any(line.upper, {"KT.", "TM."})) || names_signer_of_form(line);
}

HeaderLineStyle header_line_style(const TextFacts& text) {
    const std::string_view upper = text.upper;
    // The second line of the motto needs both of its parts; "Độc lập" alone is not enough.
    const bool motto = contains_any(upper, {"CỘNG HÒA", "CỘNG HOA"}) ||
                       (upper.contains("ĐỘC LẬP") && upper.contains("HẠNH"));
    // Returns before the other tests, so a motto is never italic or small.
    if (motto) return {.bold = true};
    const bool subject = is_subject_line(text);
    // A day or month needs a sign of the year as well: "ngày 5 tháng 3" is no date here.
    const bool date = contains_any(upper, {"NGÀY", "THÁNG"}) && contains_any(upper, {"NĂM", "20"});
    const bool body = contains_any(upper, {"CÔNG TY", "ỦY BAN", "UỶ BAN", "SỞ ", "BỘ ", "PHÒNG "});
    // The two styles are independent: a subject that names a company is bold and italic, in size
    // 20.
    return {body, subject || date, subject ? 20u : 24u};
}

}  // namespace lumora::layout
