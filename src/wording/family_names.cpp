#include "wording/family_names.h"

#include <algorithm>

#include "base/text.h"

namespace lumora::wording {

std::optional<std::string_view> find_family_name(std::string_view word) {
    static constexpr std::string_view names[] = {"Bùi",    "Châu", "Dương", "Đặng",  "Đinh",  "Đoàn",  "Đỗ",
                                                 "Hoàng",  "Hồ",   "Huỳnh", "Lê",    "Lý",    "Lương", "Ngô",
                                                 "Nguyễn", "Phạm", "Phan",  "Phùng", "Quách", "Tạ",    "Tô",
                                                 "Tống",   "Trần", "Trịnh", "Võ",    "Vũ",    "Vương"};
    const auto letters = without_marks(word);
    const auto* const found =
        std::ranges::find_if(names, [&](std::string_view name) { return without_marks(name) == letters; });
    return found == std::end(names) ? std::nullopt : std::optional(*found);
}

bool is_family_name(std::string_view word) {
    static constexpr std::string_view names[] = {
        "âu",    "bạch",  "bành",   "bùi",   "cam",    "cao",   "châu",  "chu",  "cù",   "cung",  "doãn",
        "dương", "đàm",   "đào",    "đặng",  "đậu",    "điền",  "diệp",  "đinh", "đoàn", "đỗ",    "đổng",
        "đồng",  "giang", "giàng",  "giáp",  "hà",     "hàn",   "hoàng", "hồ",   "hứa",  "huỳnh", "kha",
        "khổng", "khuất", "kiều",   "kim",   "la",     "lã",    "lại",   "lâm",  "lê",   "liêu",  "lò",
        "lô",    "lữ",    "lục",    "lương", "lường",  "lưu",   "lý",    "lí",   "ma",   "mã",    "mạc",
        "mai",   "mẫn",   "nghiêm", "ngô",   "nguyễn", "ninh",  "nông",  "phạm", "phan", "phí",   "phùng",
        "quách", "quan",  "sùng",   "tạ",    "tăng",   "thạch", "thái",  "thân", "tiêu", "tô",    "tôn",
        "tống",  "trần",  "triệu",  "trịnh", "trương", "từ",    "ứng",   "vàng", "văn",  "vi",    "viên",
        "võ",    "vũ",    "vương",  "vừ"};
    // Easily told from other words, whatever was read of their marks.
    static constexpr std::string_view surely[] = {"bui", "chau",   "dinh", "hoang", "huynh", "le",
                                                  "ngo", "nguyen", "pham", "quach", "tran",  "trinh"};
    const std::string small = to_lower(word), letters = without_marks(word);
    const auto is_in = [](const auto& list, std::string_view name) {
        return std::ranges::find(list, name) != std::end(list);
    };
    if (is_in(names, small) || is_in(surely, letters)) return true;
    return small == letters &&
           std::ranges::any_of(names, [&](std::string_view name) { return without_marks(name) == letters; });
}

}  // namespace lumora::wording
