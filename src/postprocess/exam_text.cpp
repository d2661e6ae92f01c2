#include "postprocess/exam_text.h"

#include <algorithm>
#include <string>

#include "base/phrases.h"
#include "base/text.h"

namespace lumora {
namespace {

bool is_option_letter(char c) {
    return c >= 'A' && c <= 'D';
}

bool begins_with_digit(std::string_view text) {
    const std::string_view rest = trim(text);
    return !rest.empty() && is_ascii_digit(static_cast<unsigned char>(rest.front()));
}

}  // namespace

std::optional<char> parse_mcq_option_letter(std::string_view text) {
    const std::string_view t = trim(text);
    if (t.size() >= 2 && is_option_letter(t[0]) && (t[1] == '.' || t[1] == ')'))
        return begins_with_digit(t.substr(2)) ? std::nullopt : std::optional(t[0]);
    if (t.size() >= 3 && t[0] == '(' && is_option_letter(t[1]) && t[2] == ')')
        return begins_with_digit(t.substr(3)) ? std::nullopt : std::optional(t[1]);
    return std::nullopt;
}

bool is_exam_prompt_text(std::string_view text) {
    const std::string_view t = trim(text);
    if (t.empty()) return false;
    if (t.ends_with('?') || t.contains("___") || t.contains("....")) return true;
    std::string upper(1, ' ');  // so that a phrase at the start also follows a space
    upper += to_upper(t);
    return contains_any(upper, {" QUESTION ",
                                "QUESTIONS ",
                                "MARK THE LETTER",
                                "INDICATE THE WORD",
                                "INDICATE THE SENTENCE",
                                "CHOOSE THE BEST",
                                "CHOOSE THE CORRECT",
                                "READ THE FOLLOWING",
                                "FILL IN EACH BLANK",
                                "FILL IN THE BLANK",
                                "COMPLETE THE SENTENCE",
                                "CIRCLE THE ",
                                "UNDERLINED PART",
                                "CLOSEST IN MEANING",
                                "OPPOSITE IN MEANING",
                                "STRESS PATTERN",
                                "ANSWER SHEET",
                                "PART I",
                                "PART II",
                                "PART III",
                                "PART IV",
                                "SECTION A",
                                "SECTION B",
                                " CÂU "});
}

bool is_exam_or_official_masthead(std::string_view upper_text) {
    return contains_any(upper_text, {"SỞ GIÁO DỤC",
                                     "SỞ GD&ĐT",
                                     "SỞ GDĐT",
                                     "PHÒNG GIÁO DỤC",
                                     "PHÒNG GD&ĐT",
                                     "BỘ GIÁO DỤC",
                                     "TRƯỜNG THPT",
                                     "TRƯỜNG THCS",
                                     "ĐỀ THI",
                                     "ĐỀ KIỂM TRA",
                                     "ĐỀ CHÍNH THỨC",
                                     "ĐỀ MINH HỌA",
                                     "KỲ THI",
                                     "KIỂM TRA HỌC KỲ",
                                     "MÔN: TIẾNG ANH",
                                     "MÔN THI",
                                     "MÃ ĐỀ",
                                     "THỜI GIAN LÀM BÀI",
                                     "SỐ BÁO DANH",
                                     "HỌ, TÊN THÍ SINH",
                                     "HỌ VÀ TÊN THÍ SINH",
                                     "CỘNG HÒA XÃ HỘI",
                                     "ĐỘC LẬP - TỰ DO",
                                     "EXAMINATION",
                                     "MIDTERM TEST",
                                     "FINAL TEST",
                                     "ENGLISH TEST",
                                     "STUDENT NAME",
                                     "STUDENT'S NAME",
                                     "TIME ALLOWED"});
}

}  // namespace lumora
