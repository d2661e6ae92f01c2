#include "wording/family_names.h"

#include <algorithm>
#include <string>

#include "base/text.h"

namespace lumora::wording {
namespace {

class NameList {
  public:
    // In small letters, each between spaces.
    explicit NameList(std::string_view names) : names_(names), letters_(without_marks(names)) {}

    [[nodiscard]] bool contains(std::string_view word, bool lacks_marks) const {
        const std::string wanted = ' ' + (lacks_marks ? without_marks(word) : to_lower(word)) + ' ';
        return (lacks_marks ? std::string_view(letters_) : names_).contains(wanted);
    }

  private:
    std::string_view names_;
    std::string letters_;
};

}  // namespace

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

bool is_family_name(std::string_view word, bool lacks_marks) {
    static const NameList names(
        " cụt khoàng liêng nịnh knul hđơk ênuôl chích xeo pờ "
        "a âu bạch bàn bàng bành bế biện bùi cái cam cao cáp cầm cấn châu chảo chế chiêm chu chử chúc "
        "chung cù cung danh diêm diệp doãn dư dương đái đàm đàng đào đặng đậu đèo điền điêu đinh đoàn "
        "đoạn đỗ đổng đồng đới giang giàng giáp hà hạ hàn hạng hầu hoàng hoắc hồ hứa huỳnh kha khâu "
        "khiếu khổng khuất khúc khương khưu kiều kim kpă ksor la lã lạc lại lăng lâm lầu lê liêu liễu lò "
        "lô lỗ lộ lù lục lư lữ lương lường lưu lý lí ma mã mạc mạch mai mao mấu mẫn mè mông mùa nay nghê "
        "nghiêm ngô ngọ ngụy nguyễn nhan nhâm nhữ niê ninh nông ong phạm phan phàn phàng phí phù "
        "phùng quách quan quàng rcom rmah rơ sái sầm siu sùng sử tạ tán tào tăng tằng tẩn thạch thái "
        "thang thào thẩm thân thiều thiệu thòng tiêu tiết tòng tô tôn tống trà trác tráng trầm trần "
        "triệu trịnh trình trương trượng từ tưởng ung uông ưng ứng vàng văn vi vì viên võ vòng vũ vương "
        "vừ vưu xa y h' k' adrơng alăng arất ating ayun bling bnướch bon bríu byă chau chamaléa cil coor đạo "
        "điểu "
        "êban hôih hốih hờ hwing ka katơr kăn kbuôr kđoh kơ kpuih ktla lầu lơ mlô moong néang neáng ốc păng "
        "pơloong pơ pinăng rahlan rah riah romah rơmah sình tơ tráng và xồng zơrâm zơ ");
    return names.contains(word, lacks_marks);
}

bool is_given_name(std::string_view word, bool lacks_marks) {
    static const NameList names(
        " a ái an ân ẩn anh ánh ba bá bạc bách bạch bằng bảo bảy bé bền bích biên bình bông bưởi bửu ca "
        "cầm cẩm cần cảnh cát chắc chăm châm châu chi chí chiến chiêu chinh chính chung chương chuyên công "
        "cúc cương cường dân dần danh di diễm diên diễn diệp diệu dịu doanh du dư duệ dung dũng dưỡng "
        "duy duyên duyệt đắc đài đại đăm đán đăng đằng đào đạo đạt đệ điềm điền điệp đình đỉnh định đô "
        "đoan đởm đông đức đực đường gấm gia giang giao giỏi hà hạ hải hán hân hằng hành hạnh hào hạo hảo "
        "hậu "
        "bắc bốn chín cu đẹp đen đoàn gái hai học lài lớn lĩnh miền mót nguyện nhỏ nhớ phàm sáu tám tịnh "
        "tươi tỉnh "
        "trưởng tuyên vẹn xứng ngãi "
        "hến hiên hiền hiển hiện hiệp hiệt hiếu hiệu hinh hoa hoà hoá hòa hóa hoài hoan hoàn hoàng hoằng "
        "hoạt hợi hồng hợp huân huấn huế huệ hùng hưng hương hướng hường hữu huy huyên huyền huyễn hy "
        "kha khá khả khắc khải khang khanh khánh khiêm khiết khoa khoát khoẻ khỏe khôi khởi khuê khuể "
        "khương khuyên kiên kiệt kiều kim kính kỳ kỷ lạc lai lam lâm lãm lan lân lăng lành lãnh lập lê "
        "lễ lệ lịch liêm liên liễu linh loan lộc lợi long lữ lụa luân luận lực lượm lương lượng lưu lựu "
        "luyến ly mạc mai mẫn mận mạnh mão mẫu mậu mến mi miên miện minh mơ mộng mùi mừng mười my mỵ mỹ "
        "na nam năm năng nga ngà ngân ngạn nghi nghị nghĩa nghiêm nghiệp ngọ ngoan ngoãn ngọc ngời ngôn "
        "nguyên nguyện nguyệt nhã nhài nhâm nhàn nhân nhạn nhẫn nhất nhật nhặt nhi nhiên nhu như nhuận "
        "nhung nhường nhựt niệm nở nụ nữ nương oanh phấn phát phẩy phi phong phú phúc phụng phước phương "
        "phượng quân quang quảng quát quế quí quốc quới quý quyên quyến quyền quyết quỳnh rạng sa sâm "
        "sang sáng sen sĩ sim sinh soạn sơn song sủng sương sửu sỹ tá tài tâm tân tấn tần tánh tất thất tây "
        "tề tèo tẹo thạc thạch thái thấm thắm thân thẩn thăng thắng thanh thành thạnh thao thạo thảo thế "
        "thêm thêu thi thị thiên thiện thiết thiệu thìn thịnh thơ thọ thoa thoại thơi thơm thông thu thư "
        "thụ thuần thuận thục thức thước thược thương thường thưởng thuý thuỳ thuỵ thuỷ thùy thúy thụy "
        "thủy thuyên thuyền tí tích tiệm tiên tiến tiệp tin tín tình tĩnh tịnh tơ tố toại toàn toán toản "
        "tôn trà trác trạch trâm trầm trân trang trạng trí trị triển triết triều trinh trình trọng trụ "
        "trúc trực trung trường tú tư tứ tuân tuấn tuất tuệ tùng tường tưởng tựu tuý túy tuyên tuyến "
        "tuyền tuyển tuyết tý tỵ ước út uy uyên uyển vân văn vấn vận vàng vi vĩ viết việt vinh vĩnh vịnh "
        "vọng vui vững vượng vy vỹ xinh xoan xuân xương xuyên xuyến y ý yên yến ");
    return names.contains(word, lacks_marks);
}

}  // namespace lumora::wording
