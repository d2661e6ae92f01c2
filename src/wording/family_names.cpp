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
    static constexpr std::string_view rare[] = {
        "au",   "bach",   "banh",  "cam",    "cao", "chu",   "cu",   "cung",  "dam",   "dao",  "dau",
        "diep", "giang",  "giap",  "ha",     "han", "hua",   "kha",  "khong", "khuat", "kieu", "kim",
        "la",   "lai",    "lam",   "lieu",   "lo",  "lu",    "luc",  "luu",   "ma",    "mac",  "mai",
        "man",  "nghiem", "ninh",  "nong",   "phi", "quang", "sung", "tang",  "thach", "thai", "than",
        "tieu", "ton",    "trieu", "truong", "tu",  "ung",   "vang", "vi",    "vien"};
    return find_family_name(word) || std::ranges::find(rare, without_marks(word)) != std::end(rare);
}

}  // namespace lumora::wording
