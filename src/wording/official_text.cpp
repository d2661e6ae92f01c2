#include "wording/official_text.h"

#include <algorithm>
#include <string>

#include "base/phrases.h"
#include "base/text.h"
#include "wording/folding.h"

namespace lumora::wording {
namespace {

// "HOA" where the mark was lost on the way.
constexpr std::string_view state = "CỘNG HÒA", unmarked_state = "CỘNG HOA";

// The position in `text` of what stands at `upper_position` once the text is in upper case.
std::size_t position_before_upper_case(std::string_view text, std::size_t upper_position) {
    std::size_t position = 0;
    for (std::size_t upper = 0; upper < upper_position && position < text.size();) {
        const std::size_t start = position;
        (void)next_character(text, position);
        upper += to_upper(text.substr(start, position - start)).size();
    }
    return position;
}

bool holds_time_to_the_second(std::string_view text) {
    constexpr std::string_view shape = "0:00:00";
    for (std::size_t i = 0; i + shape.size() <= text.size(); ++i)
        if (std::ranges::equal(text.substr(i, shape.size()), shape,
                               [](char c, char wanted) { return (is_ascii_digit(c) ? '0' : c) == wanted; }))
            return true;
    return false;
}

// "Người lập biểu", "Prepared by / Người lập", "Kế toán trưởng", "(Ký, ghi rõ họ tên)": who signs forms and
// statements.
bool names_signer_of_form(const TextFacts& text) {
    return text.words <= 8 &&
           (starts_with_any(text.folded, {"NGƯỜI ", "KẾ TOÁN", "THỦ KHO", "THỦ QUỸ", "(KÝ"}) ||
            text.folded.contains(" / NGƯỜI "));
}

}  // namespace

bool opens_motto(const TextFacts& text) {
    return text.folded.starts_with("CỘNG HÒA XÃ HỘI");
}

bool detect_national_header(const TextFacts& text) {
    return contains_any(text.folded, {state, unmarked_state}) ||
           (text.folded.contains("ĐỘC LẬP") && contains_any(text.folded, {"TỰ DO", "HẠNH"}));
}

std::optional<std::size_t> find_motto_after_text(std::string_view text) {
    const std::string upper = folded(text);
    std::size_t found = upper.find(state);
    if (found == std::string::npos) found = upper.find(unmarked_state);
    if (found == std::string::npos || found == 0) return std::nullopt;
    if (trim(std::string_view(upper).substr(0, found)).ends_with("NƯỚC")) return std::nullopt;
    return position_before_upper_case(text, found);
}

bool is_subject_line(const TextFacts& text) {
    if (starts_with_any(text.folded, {"V/V", "VỀ VIỆC"})) return true;
    // In capitals it is a title.
    return text.folded.starts_with("VỀ ") && text.has_lower;
}

bool is_document_number_line(const TextFacts& text) {
    return starts_with_any(text.folded, {"SỐ:", "SỐ ", "SO:", "BẢN ÁN SỐ:"});
}

bool is_document_type(const TextFacts& text) {
    const Phrases types{"BÁO CÁO", "TỜ TRÌNH", "THÔNG BÁO", "CHỈ THỊ", "KẾ HOẠCH", "QUYẾT ĐỊNH"};
    return std::ranges::find(types, text.folded) != types.end();
}

bool names_date(const TextFacts& text) {
    return contains_any(text.folded, {"NGÀY", "THÁNG"}) && contains_any(text.folded, {"NĂM", "20"});
}

bool names_office(const TextFacts& text) {
    return surely_names_office(text) || contains_any(text.folded, {"SỞ ", "BỘ ", "PHÒNG "});
}

bool surely_names_office(const TextFacts& text) {
    return contains_any(text.folded, {"CÔNG TY", "ỦY BAN"});
}

bool is_letterhead(const TextFacts& text) {
    return detect_national_header(text) || starts_with_any(text.folded, {"SỐ:", "V/V"}) ||
           (text.folded.contains("NGÀY") && text.folded.contains("THÁNG"));
}

bool opens_salutation(const TextFacts& text) {
    return starts_with_any(text.folded, {"KÍNH GỬI", "KINH GUI"});
}

bool opens_closing(const TextFacts& text) {
    return text.words <= 10 && contains_any(text.folded, {"TRÂN TRỌNG", "CẢM ƠN", "CÁM ƠN"});
}

bool opens_recipients(const TextFacts& text) {
    return starts_with_any(text.folded, {"NƠI NHẬN", "NOI NHAN"});
}

bool opens_section(const TextFacts& text) {
    return starts_with_any(text.folded,
                           {"CHƯƠNG ", "PHẦN ", "ĐIỀU ", "MỤC ", "PART ", "CHAPTER ", "SECTION "});
}

bool is_heading_phrase(const TextFacts& text, const TextFacts* next) {
    if (detect_national_header(text) || contains_any(text.folded, {"BẢNG NIÊM YẾT", "BANG NIEM YET"}))
        return true;
    if (starts_with_any(text.folded, {"ĐIỀU ", "CHƯƠNG "})) return true;
    // The addressee stands alone unless a list of addressees follows.
    const bool list_follows = next && starts_with_any(next->folded, {"ĐỒNG KÍNH GỬI", "KÍNH GỬI", "- "});
    return !list_follows && opens_salutation(text) && !text.text.contains(": -");
}

bool are_stamped(std::span<const TextFacts> lines) {
    // The marks of letters are the first that worn ink loses.
    const auto any_line = [&](const auto& test) {
        return std::ranges::any_of(lines, [&](const TextFacts& line) {
            return test(line.has_lower, std::string_view(without_marks(trim(line.text))));
        });
    };
    const bool arrival = any_line([](bool, std::string_view text) { return text == "den"; });
    return any_line([&](bool has_lower, std::string_view text) {
        const Phrases titles{"cong van den", "van ban den", "sao y ban chinh", "chung thuc ban sao"};
        const Phrases whole{"sao y",       "sao luc",     "ban sao",      "ban chinh",
                            "da thu tien", "da chi tien", "da thanh toan"};
        const Phrases entries{"chuyen:", "so chung thuc", "luu ho so so"};  // filled in by hand
        return starts_with_any(text, entries) || (arrival && starts_with_any(text, {"so:", "ngay:"})) ||
               (!has_lower &&
                (starts_with_any(text, titles) || std::ranges::find(whole, text) != whole.end()));
    });
}

bool is_signing_note(const TextFacts& text) {
    return starts_with_any(text.folded, {"KÝ BỞI", "NGƯỜI KÝ:", "THỜI GIAN KÝ", "GIỜ KÝ", "NGÀY KÝ:"}) ||
           holds_time_to_the_second(text.folded);
}

bool is_persons_name(const TextFacts& text) {
    const std::vector<std::string_view> words = split_words(text.text);
    return words.size() >= 2 && words.size() <= 5 && !text.all_capitals &&
           std::ranges::all_of(words, [](std::string_view word) {
               const std::size_t dot = word.ends_with('.') ? 1 : 0;  // "BS."
               return count_letters(word) + dot == count_characters(word) && to_lower(word) != word;
           });
}

bool asks_to_sign(const TextFacts& text) {
    return starts_with_any(text.folded, {"(KÝ", "KÝ TÊN,"});
}

bool has_signature_cue(const TextFacts& text) {
    return opens_recipients(text) || starts_with_any(text.folded, {"KT.", "TM."}) ||
           contains_any(text.folded, {"GIÁM ĐỐC", "HIỆU TRƯỞNG", "THỦ TRƯỞNG", "CHỦ TỊCH", "BÊN A", "BÊN B",
                                      "ON BEHALF OF"}) ||
           names_signer_of_form(text);
}

bool has_signer_cue(const TextFacts& text) {
    return contains_any(text.folded, {"THỦ TRƯỞNG", "HIỆU TRƯỞNG", "GIÁM ĐỐC", "CHỦ TỊCH", "ĐẠI DIỆN",
                                      "NGƯỜI MUA", "NGƯỜI BÁN", "BÊN A", "BÊN B", "ON BEHALF OF"}) ||
           (!text.indented && starts_with_any(text.folded, {"KT.", "TM."})) || names_signer_of_form(text);
}

}  // namespace lumora::wording
