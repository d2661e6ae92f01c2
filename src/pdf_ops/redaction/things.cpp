#include "pdf_ops/redaction/things.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "base/text.h"
#include "wording/folding.h"
#include "wording/word_usage.h"

namespace lumora::pdf_ops {
namespace {

// Firms, shops, offices and buildings, which have addresses of their own.
constexpr std::string_view houses =
    " công_ty cơ_sở cty tập_đoàn doanh_nghiệp xí_nghiệp nhà_máy xưởng chi_nhánh giao_dịch ngân_hàng nh "
    "kho_bạc bưu_điện bưu_cục nội_thất csgt tttm bỏ_phiếu circle_k kcn cụm_công gói mẫu công_chứng "
    "mỹ_phẩm "
    "thời_trang sân "
    "cửa_hàng "
    "shop tiệm quán siêu_thị "
    "nhà_hàng khách_sạn nhà_nghỉ đại_lý nhà_xe garage gara hãng "
    "salon "
    "studio showroom karaoke nhà_thuốc hiệu_thuốc quầy_thuốc thẩm_mỹ trung_tâm trường thpt thcs đại_học "
    "học_viện "
    "cao_đẳng tiểu_học mầm_non bệnh_viện viện phòng_khám đa_khoa trạm ủy_ban ubnd tòa_án tand kiểm_sát vksnd "
    "công_an chi_cục cục thi_hành sở văn_phòng trụ_sở hội_trường văn_hóa sinh_hoạt vận_động bảo_tàng rạp "
    "phim_trường nhà_thờ giáo_xứ chùa đền miếu lăng sân_bay ga bến cảng chợ công_viên dự_án công_trình "
    "hợp_tác "
    "htx câu_lạc clb nhà_sách xuất_bản tạp_hóa phòng_kinh phòng_kỹ phòng_kế phòng_hành phòng_tài phòng_nhân "
    "phòng_tổ phòng_đào phòng_vật phòng_dự ";
// Streets, districts, waters, prizes and wares.
constexpr std::string_view places =
    " đường lộ phố phố_cổ ngõ ngách hẻm kiệt phường xã quận huyện thôn làng ấp tỉnh trấn cầu hồ núi đỉnh đèo "
    "thác suối hang vịnh sông đảo biển khu công_viên cúp giải quỹ sân sảnh đối_tượng hiệu máy tòa cư "
    "tượng "
    "tnhh cp tp chương_trình học_bổng chiến_dịch thương_hiệu nhãn_hiệu sản_phẩm hàng xi_măng thép gạch ngói "
    "rượu "
    "bia phở thuốc tòa_nhà chính_trị y_khoa tuyến nhánh ty học ";
// These are none: "Khách hàng Lê An".
constexpr std::string_view others =
    " khách_hàng đối_tượng yêu_cầu nhu_cầu quê_quán nguyên_quán trú_quán sinh_quán ";
constexpr std::string_view kinds =
    " cổ_phần xây_dựng thương_mại dịch_vụ sản_xuất vận_tải đầu_tư quốc_tế hành_khách tư_nhân tiệc_cưới "
    "tín_dụng nhân_dân ";
constexpr std::string_view labels_of_places = " địa_điểm làm_việc khu_vực vị_trí lộ_trình tuyến ";
constexpr std::string_view people =
    " ông bà anh chị em cháu chí cô chú bác tôi trú ở ngụ quê sinh sống người sau trước cạnh gần diện kế về ";

struct LastWord {
    std::string usual;
    bool has_capital = false;
    char32_t sign = 0;  // behind it
};

// From `at` on backwards.
std::vector<LastWord> read_backwards(std::string_view text, std::size_t at) {
    constexpr std::size_t most_words = 12;
    std::vector<LastWord> words;
    text = text.substr(0, at);
    while (words.size() < most_words && !(text = trim(text)).empty()) {
        const std::size_t start = text.rfind(' ') + 1;  // 0: no space
        LastWord word;
        std::size_t begin = std::string_view::npos, end = start;
        for (std::size_t next = start; next < text.size();) {
            const std::size_t here = next;
            const char32_t c = next_character(text, next);
            if (is_alphabetic(c) || is_numeric(c)) {
                if (begin == std::string_view::npos) begin = here, word.has_capital = is_uppercase(c);
                end = next;
                word.sign = 0;
            } else if (!word.sign || begin == std::string_view::npos) {
                word.sign = c;
            }
        }
        if (begin != std::string_view::npos)
            word.usual = wording::usual_spelling(text.substr(begin, end - begin));
        words.push_back(std::move(word));
        text = text.substr(0, start);
    }
    return words;
}

bool is_in(std::string_view list, const std::string& word) {
    return list.contains(' ' + word + ' ');
}

// How many words are one of the list; 0: none.
std::size_t count_listed(std::string_view list, const std::vector<LastWord>& words, std::size_t i) {
    if (i + 1 < words.size() && !words[i + 1].sign && is_in(list, words[i + 1].usual + '_' + words[i].usual))
        return 2;
    return is_in(list, words[i].usual) ? 1 : 0;
}

}  // namespace

bool begins_with_house(std::string_view text) {
    std::vector<LastWord> words = read_backwards(text, text.size());
    return !words.empty() && words.back().usual != "trường" &&  // a misread "Trương"
           (is_in(houses, words.back().usual) ||
            count_listed(houses, words, words.size() < 2 ? 0 : words.size() - 2) == 2);
}

bool names_thing(std::string_view text, std::size_t at, bool is_full) {
    const std::vector<LastWord> words = read_backwards(text, at);
    bool is_way = false;  // "tuyến Him Lam – Phú Mỹ Hưng"
    for (std::size_t i = 0; i < words.size();) {
        const LastWord& word = words[i];
        if (i == 0 && word.usual.empty() && (word.sign == U'–' || word.sign == U'-')) {
            is_way = ++i > 0;
            continue;
        }
        if ((word.sign && word.sign != U'.' && word.sign != U'&') || count_listed(others, words, i) ||
            (!word.has_capital && is_in(people, word.usual)) || word.usual == "thưa")
            return false;
        std::size_t count = count_listed(houses, words, i);
        const bool is_within_name =  // "Ông Vũ Đức Biển"
            word.has_capital && i + 1 < words.size() && words[i + 1].has_capital && !words[i + 1].sign;
        if (!count && !is_within_name) count = count_listed(places, words, i);
        constexpr std::size_t longest_short_form = 3;  // "Tp."
        if (word.sign == U'.' && word.usual.size() > longest_short_form) return false;
        if (is_way && count) return is_in(" tuyến chặng ", word.usual);
        if (count) {
            constexpr std::string_view posts = " trưởng phó chủ lái thủ tịch thư an ";
            const bool follows_post = i + count < words.size() && is_in(posts, words[i + count].usual);
            return !(is_full && i == 0 && follows_post);
        }
        if (i == 0 && word.usual == "và" && words.size() > 1 && !words[1].has_capital)
            return false;  // "Phòng Kinh tế và Bạch Oanh", not "phố Lê Lợi và Trần Phú"
        const bool is_kind =
            i + 1 < words.size() && !words[i + 1].sign &&
            (words[i + 1].has_capital
                 ? wording::WordUsage::shared().knows(words[i + 1].usual, word.usual)
                 : is_in(kinds, words[i + 1].usual + '_' + word.usual) ||
                       (!is_full && wording::WordUsage::shared().knows(words[i + 1].usual, word.usual)));
        if (word.has_capital || (i > 0 && (word.usual == "và" || word.usual.empty())))
            ++i;
        else if (is_kind)
            i += 2;
        else
            return false;
    }
    return false;
}

bool is_address_of_thing(std::string_view text, std::size_t at) {
    const std::vector<LastWord> words = read_backwards(text, at);
    if (words.empty()) return false;
    if (is_in(" các những ", words[0].usual)) return true;  // "lắp camera tại các hẻm 12, 18"
    if (words[0].sign == U':') {                            // "Vị trí thuê: Phòng 304"
        std::size_t i = 0;
        while (i + 1 < words.size() && !words[i + 1].sign && !count_listed(labels_of_places, words, i)) ++i;
        return count_listed(labels_of_places, words, i) > 0 &&
               std::ranges::none_of(
                   words, [](const LastWord& word) { return is_in(" giao nhận xây ", word.usual); });
    }
    for (std::size_t i = 0; i < words.size(); ++i) {
        const LastWord& word = words[i];
        if ((word.sign && !(word.sign == U',' && i < 2)) || is_in(people, word.usual) ||
            count_listed(others, words, i))
            return false;
        const bool is_within_name = word.usual == "trường" && i + 1 < words.size() &&  // "Lê Hữu Trường"
                                    word.has_capital && words[i + 1].has_capital && !words[i + 1].sign;
        if (count_listed(houses, words, i)) return !is_within_name;
    }
    return false;
}

}  // namespace lumora::pdf_ops
