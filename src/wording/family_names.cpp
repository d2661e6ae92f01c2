#include "wording/family_names.h"

#include <algorithm>
#include <string>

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
        "âu",    "bạch",  "bành",   "bùi",   "cam",    "cao",    "châu",  "chu",  "cù",   "cung",  "doãn",
        "dương", "đàm",   "đào",    "đặng",  "đậu",    "điền",   "diệp",  "đinh", "đoàn", "đỗ",    "đổng",
        "đồng",  "giang", "giàng",  "giáp",  "hà",     "hàn",    "hoàng", "hồ",   "hứa",  "huỳnh", "kha",
        "khổng", "khuất", "kiều",   "kim",   "la",     "lã",     "lại",   "lâm",  "lê",   "liêu",  "lò",
        "lô",    "lữ",    "lục",    "lương", "lường",  "lưu",    "lý",    "lí",   "ma",   "mã",    "mạc",
        "mai",   "mẫn",   "nghiêm", "ngô",   "nguyễn", "ninh",   "nông",  "phạm", "phan", "phí",   "phùng",
        "quách", "quan",  "sùng",   "tạ",    "tăng",   "tằng",   "thạch", "thái", "thân", "tiêu",  "tô",
        "tôn",   "tống",  "trần",   "triệu", "trịnh",  "trương", "từ",    "ứng",  "vàng", "văn",   "vi",
        "viên",  "y",     "h'",     "k'",    "võ",     "vũ",     "vương", "vừ"};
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

bool is_given_name(std::string_view word) {
    static constexpr std::string_view names =
        " a an anh ái ánh ân ẩn ba bá bách bằng bảo bạch bé biên bình bích bông bửu ca cát cầm cần cẩm cảnh "
        "chi chiêu chiến chinh chí chính chung chuyên chương công cúc cương cường danh đài dân dần đăng "
        "đằng đại đạo đạt di diên điềm điền diễm diễn diệp điệp diệu đình đỉnh định dịu đoan doanh đô đông "
        "du dung duy duyên duyệt dũng dư dưỡng đức gấm gia giang giao giỏi hà hành hào hán hân hằng hải "
        "hảo hạ hạnh hạo hậu hiên hiền hiếu hiển hiện hiệp hiệu hinh hoa hoan hoà hoài hoàn hoá hoạt hòa "
        "hóa hồng hợi hợp huân huấn huế huệ huy huyên huyền hùng hưng hương hường hướng hữu hy kha "
        "khang khá khánh khắc khả khải khiêm khiết khoa khoát khôi khởi khuê khuyên khương kiên kiệt kính "
        "kỳ kỷ lai lam lan lành lân lãm lãnh lăng lạc lập lễ lệ liêm liên liễu linh lịch loan long lợi lộc "
        "luân luận luyến lượng lực lụa ly mẫu mão mạnh mận mậu mến mi miên minh mơ mùi my mỹ nam năm năng "
        "nga ngà ngân ngạn nghi nghiệp nghĩa nghị ngoan ngôn ngọ ngọc nguyên nguyện nguyệt nhài nhàn nhâm "
        "nhân nhất nhẫn nhã nhạn nhật nhi nhiên nhu nhung như nhường nhựt niệm nở nương nữ oanh phát phấn "
        "phi phong phú phúc phương phước phượng phụng quang quân quảng quế quí quốc quyên quyền quyến "
        "quyết quỳnh quý sa sang sáng sâm sen sim sinh sĩ soạn song sơn sương sửu sỹ tài tá tâm tân tây "
        "tần tấn tất thanh thao thành thăng thắm thắng thảo thạnh thạo thêm thêu thế thi thiên thiết thiện "
        "thìn thị thịnh thoa thoại thông thơ thơi thơm thọ thu thuần thuận thuyên thuyền thuỳ thuý thuỷ "
        "thùy thúy thủy thư thương thường thưởng thược thức thụ thục tiên tiến tiệp tin tình tích tín tĩnh "
        "tịnh toàn toán toản toại tố tơ trang trà trác trâm trân trầm triều triết triển trinh trình trí "
        "trị trọng trung trúc trường trực tuân tuấn tuất tuệ tuyên tuyền tuyến tuyết tuyển tùng tú túy tư "
        "tường tưởng tứ tý tỵ uy uyên uyển út ước vân vấn vận vi viết việt vinh vĩ vĩnh vịnh vọng vui "
        "vượng vy vỹ xinh xoan xuân xuyên xuyến xương y yên yến ý ";
    static const std::string without = without_marks(names);
    const std::string small = to_lower(word), wanted = ' ' + small + ' ';
    return names.contains(wanted) || (small == without_marks(word) && without.contains(wanted));
}

}  // namespace lumora::wording
