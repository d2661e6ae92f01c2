#include "wording/family_names.h"

#include <algorithm>
#include <string>
#include <unordered_set>

#include "base/text.h"

namespace lumora::wording {
namespace {

class NameList {
  public:
    explicit NameList(std::string_view names) {  // in small letters
        for (const std::string_view name : split_words(names)) {
            names_.emplace(name);
            bare_.insert(without_marks(name));
        }
    }

    [[nodiscard]] bool contains(std::string_view word, bool lacks_marks) const {
        return lacks_marks ? bare_.contains(without_marks(word)) : names_.contains(to_lower(word));
    }

  private:
    std::unordered_set<std::string> names_, bare_;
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
        " a ái an ân ấn ẩn anh ánh ất ba bá bạc bắc bách bạch bân bằng bạo bảo bảy bé bền bích biên bình "
        "bính bốn bổn bông bồng bưởi bửu ca cam cầm cẩm cần cẩn cang cạnh cảnh cát cậy chắc châm chăm chấn "
        "chánh chấp chất chắt châu chi chí chiến chiêu chiểu chín chinh chính chỉnh chót chúc chung chước "
        "chương chuyên cội công cống cu cư cứ cừ cúc cương cường cửu dân dần danh dậu dền di dĩ diễm diên "
        "diễn diệp diệu dinh dịu doan doanh du dư duẩn duật dực duệ dung dũng dụng dưỡng duy duyên duyến "
        "duyệt đắc đài đãi đại đam đàm đăm đảm đậm đan đàn đán đáng đăng đằng đào đáo đạo đạt đậu đệ "
        "đen đẹp đích điềm điền điệp đình đính đỉnh định đô độ đoái đoan đoàn đoán đởm đôn đông đủ đức đực "
        "đúng đương đường êm én gái gấm gấu gia giang giao giáp giàu giỏi hà hạ hai hài hải hàm hán hân "
        "hằng hanh hành hãnh hạnh hào hạo hảo hậu hên hẹn hến hi hiên hiến hiền hiển hiện hiệp hiệt hiếu "
        "hiểu hiệu hinh hổ hoa hoà hoá hòa hóa hoạch hoài hoan hoàn hoán hoàng hoằng hoạt học hòe hợi "
        "hồng hợp hứa huân huấn huê huế huệ hùng húng hưng hương hướng hường hưởng hữu huy huyên huyến "
        "huyền huyễn hy hỷ ích kha khá khả khắc khái khải kham khâm khẩn khang khanh khánh khao khiêm khiển "
        "khiết khoa khoát khoẻ khỏe khôi khởi khóm khuê khuể khương khuyên khuyến khuynh kiếm kiên kiện "
        "kiệt kiều kim kình kính kỉnh kịp kỳ kỷ lạc lai lài lam lâm lãm lan lân lăng lạng lành lãnh lập lê "
        "lẹ lễ lệ len lên lịch liêm liên liễu linh lình lĩnh lộ loan lộc lợi lớn long lữ lụa luân luận lực "
        "lung lừng lượm lương lưỡng lượng lượt lưu lựu lũy luyến ly mạc mai mãi mãn mẫn mận mắn mạnh mảnh "
        "mão mẫu mậu mến mẹo mi miên miền miện minh mơ mộng mót mùi mừng mười muôn muộn mướt my mỵ mỹ na "
        "nam năm năng nga ngà ngãi ngân ngạn ngần ngát ngay nghi nghị nghĩa nghiêm nghiệp ngọ ngộ ngoan "
        "ngoãn ngoạn ngọc ngời ngợi ngôn ngọt ngũ nguyên nguyện nguyệt nhã nhài nhâm nhậm nhan nhàn nhân "
        "nhạn nhản nhẫn nhất nhật nhặt nhi nhĩ nhị nhiệm nhiên nhiều nho nhỏ nhớ nhơn nhu như nhuần nhuận "
        "nhung nhường nhượng nhứt nhựt niệm nở nụ nữ nương oai oanh ơn phách phái phàm phán phấn phận "
        "phát phẩy phi phiên phin phơ phổ phối phong phu phú phúc phụng phước phương phượng quân quận "
        "quang quãng quảng quát quất quê quế qui quí quốc quới quý quỳ quyên quyến quyền quyển quyết quỳnh "
        "rạng rành rin rớt sa sắc sâm san sang sáng sanh sành sắt sáu sen sĩ siêng sim sinh sính soái soạn "
        "sớm son sơn song sót sủng sương sướng sửu sỹ tá tắc tài tam tám tâm tân tấn tần tận tăng tằng tánh "
        "tạo tất tấu tây tề tèo tẹo thạc thạch thái thám thấm thắm thân thẩn thăng thắng thanh thành thạnh "
        "thao tháo thạo thảo thập thất thật thế thêm thêu thi thị thích thiêm thiềm thiên thiện thiếp thiệp "
        "thiết thiệt thiều thiệu thìn thính thỉnh thịnh thơ thọ thoa thoại thôi thơi thới thơm thông thu "
        "thư thụ thừa thuấn thuần thuận thuật thúc thục thức thước thược thương thường thưởng thượng thuý "
        "thuỳ thuỵ thuỷ thùy thúy thụy thủy thuyên thuyền thuyết tí tị tích tiềm tiệm tiên tiến tiếp tiệp "
        "tiếu tiều tin tín tình tính tĩnh tỉnh tịnh tơ tố tộ toại toan toàn toán toản tới tôn tốn tồn trà "
        "trác trắc trạch trâm trăm trầm trân trấn trang tráng trạng tri trí trị triển triết triều triệu "
        "trinh trình trợ trọng trụ trứ trúc trực trung trưng trường trưởng tu tú tư tụ tứ tuân tuấn tuất "
        "túc tục tuế tuệ tùng tước tươi tương tường tưởng tượng tửu tựu tuy tuý túy tuyên tuyến tuyền tuyển "
        "tuyết tý tỵ uẩn úc ước út uy uyên uyển vạc vân văn vạn vấn vận vang vàng vẹn vi vĩ viễn viết việt "
        "vinh vĩnh vịnh vốn vòng vọng vui vững vượng vượt vy vỹ xá xinh xoa xoài xoan xuân xứng xương xướng "
        "xuyên xuyến y ý yêm yên yến yểu ");
    return names.contains(word, lacks_marks);
}

}  // namespace lumora::wording
