"""Invented people, places, goods and sentences of office papers, drawn from a seeded random.Random."""

FAMILIES = "Nguyễn Trần Lê Phạm Hoàng Huỳnh Phan Vũ Võ Đặng Bùi Đỗ Hồ Ngô Dương Lý Trịnh Đinh Mai Tạ Lương Châu Cao Quách".split(
)
MEN = "Văn Hữu Đức Minh Quốc Công Thanh Xuân Đình Ngọc Quang Trọng Bá Duy Anh".split()
WOMEN = "Thị Ngọc Thùy Thanh Kim Bích Mỹ Hồng Diệu Phương Thị Thị Thị".split()
HIS = "Hùng Dũng Tuấn Sơn Long Khoa Phúc Tâm Thắng Vinh Bình Hải Nghĩa Lộc Kiên Toàn Đạt Trường Cường Hiếu Khánh Ưng Quyết Thịnh".split(
)
HERS = "Hoa Lan Hương Mai Thảo Trang Yến Oanh Nhung Huệ Ngân Vân Thủy Hạnh Nga Liên Loan Quỳnh Trâm Uyên Hiền Tuyết Xuyến Thúy".split(
)
PLACES = [
    "Hòa An", "Tân Phú Đông", "Mỹ Thạnh", "Vĩnh Lộc", "Đông Hưng", "Phước Bình", "Long Khánh", "An Nhơn", "Quảng Thành",
    "Yên Lạc", "Thủy Nguyên", "Kỳ Sơn", "Đức Phổ", "Cẩm Giàng", "Nghĩa Lộ", "Hương Trà", "Châu Thành", "Bắc Bình"
]
PROVINCES = [
    "Hà Nội", "Hải Phòng", "Đà Nẵng", "Cần Thơ", "Nghệ An", "Quảng Ngãi", "Lâm Đồng", "Đồng Tháp", "Thái Nguyên",
    "Khánh Hòa", "Đắk Lắk", "Thành phố Hồ Chí Minh", "Bắc Ninh", "Vĩnh Long"
]
STREETS = [
    "Lê Lợi", "Trần Hưng Đạo", "Nguyễn Trãi", "Hai Bà Trưng", "Phan Bội Châu", "Điện Biên Phủ", "Lý Thường Kiệt",
    "Quang Trung", "Hoàng Hoa Thám", "Cách Mạng Tháng Tám", "Nguyễn Thị Minh Khai", "30 tháng 4"
]
FIRMS = [
    "Phú Thịnh", "Việt Tín", "Minh Long Phát", "Đại Hưng", "Sao Mai", "Trường Giang", "An Khang", "Hoàn Cầu",
    "Thiên Ân", "Bảo Ngọc", "Tân Tiến", "Lộc Phát", "Đông Dương Xanh", "Kim Ngưu", "Hải Âu", "Nam Việt"
]
TRADES = [
    "Thương mại và Dịch vụ", "Xây dựng", "Cơ khí", "Vật liệu xây dựng", "Thiết bị Y tế", "Vận tải", "In ấn và Bao bì",
    "Nội thất", "Thực phẩm", "Điện tử", "Tư vấn Đầu tư"
]
DEPARTMENTS = [
    "Phòng Hành chính", "Phòng Kế toán", "Phòng Kỹ thuật", "Phòng Kinh doanh", "Phòng Nhân sự", "Ban Quản lý dự án",
    "Phòng Vật tư", "Tổ Bảo vệ", "Phòng Kế hoạch", "Văn phòng"
]
GOODS = [("Giấy in A4 Bãi Sậy 70 gsm", "ream"), ("Mực in laser 85A", "hộp"), ("Bàn làm việc gỗ sồi 1,2 m", "cái"),
         ("Ghế xoay lưng lưới", "cái"), ("Tủ hồ sơ sắt 4 ngăn", "cái"), ("Xi măng PCB40", "bao"),
         ("Thép cuộn phi 8", "kg"), ("Cát vàng hạt to", "m³"), ("Gạch ốp lát 60 × 60", "hộp"),
         ("Sơn nước nội thất", "thùng"), ("Ống nhựa PVC phi 90", "m"), ("Dây điện đôi 2 × 2,5", "cuộn"),
         ("Bóng đèn LED 18 W", "cái"), ("Máy bơm nước 1,5 HP", "bộ"), ("Khẩu trang y tế 4 lớp", "hộp"),
         ("Nước rửa tay 500 ml", "chai"), ("Bút bi xanh", "cây"), ("Kẹp giấy inox", "hộp"),
         ("Màn hình máy tính 24 inch", "cái"), ("Bàn phím có dây", "cái"), ("Ổ cứng di động 1 TB", "cái"),
         ("Quạt trần 5 cánh", "cái"), ("Bulông M12 × 50", "con"), ("Vải bạt che nắng", "m²"), ("Gạo thơm lài", "kg"),
         ("Dầu ăn đậu nành 1 lít", "chai"), ("Cửa nhôm kính mở quay", "bộ"), ("Chậu rửa inox hai hộc", "cái")]
TASKS = [
    "rà soát hồ sơ lưu trữ", "kiểm kê tài sản cuối năm", "nâng cấp hệ thống cấp nước", "sửa chữa mặt đường liên xã",
    "tập huấn phòng cháy, chữa cháy", "tiếp nhận ý kiến của người dân", "thu gom rác thải sinh hoạt",
    "cấp phát thẻ ra vào", "bảo trì máy móc tại phân xưởng", "chuyển đổi số trong quản lý", "chăm sóc cây xanh",
    "giải quyết chế độ cho người lao động", "khám sức khỏe định kỳ", "tổ chức hội nghị khách hàng",
    "đối chiếu công nợ với nhà cung cấp"
]
SENTENCES = [
    "Thực hiện kế hoạch {task} năm {year}, {office} đã phối hợp với các đơn vị liên quan hoàn thành đúng tiến độ được giao.",
    "Đề nghị các đơn vị gửi báo cáo kết quả {task} về {office} trước ngày {date} để tổng hợp.",
    "Kinh phí {task} là {money} đồng, lấy từ nguồn chi thường xuyên của đơn vị.",
    "Trong quá trình thực hiện, nếu có vướng mắc đề nghị liên hệ {person}, điện thoại {phone}, để được hướng dẫn.",
    "Từ ngày {date}, mọi hồ sơ về việc {task} được tiếp nhận tại số {n} đường {street}, {province}.",
    "Tuy nhiên, việc {task} ở một số nơi còn chậm, chưa đáp ứng yêu cầu; nguyên nhân chủ yếu là thiếu nhân lực và thời tiết không thuận lợi.",
    "So với cùng kỳ năm trước, số hồ sơ giải quyết đúng hạn tăng {pct}%, số hồ sơ quá hạn giảm còn {n} trường hợp.",
    "Giao {office} theo dõi, đôn đốc và báo cáo kết quả {task} cho lãnh đạo xem xét, quyết định.",
    "Người lao động được nghỉ {n} ngày, hưởng nguyên lương và được thanh toán tiền tàu xe theo quy định hiện hành.",
    "Các bên thống nhất giải quyết mọi tranh chấp bằng thương lượng; trường hợp không thành thì đưa ra tòa án có thẩm quyền tại {province}.",
    "Chất lượng hàng hóa phải bảo đảm đúng mẫu đã duyệt, thời gian bảo hành {n} tháng kể từ ngày bàn giao.",
    "Ông {man} và bà {woman} chịu trách nhiệm quản lý, sử dụng số tiền nói trên đúng mục đích.",
]
ENGLISH = [
    "Thank you for your letter of {edate} concerning the delivery of office furniture to our warehouse.",
    "We are pleased to confirm that the goods will be shipped within {n} working days after receipt of your payment.",
    "Please find enclosed the revised price list, which replaces all earlier offers made by our sales department.",
    "The total amount of {usd} US dollars should be transferred to our account no later than {edate}.",
    "Should you have any questions, please do not hesitate to contact {person} at extension {n}.",
    "Both parties agree that any changes to this schedule must be approved in writing by their representatives.",
    "Unfortunately, {n} of the boxes were damaged in transit and will have to be replaced at the carrier's expense.",
    "The warranty covers all defects in material and workmanship for a period of {n} months.",
]
DIGITS = "không một hai ba bốn năm sáu bảy tám chín".split()


def spelled(number):
    """A sum of money in Vietnamese words, as written below bills."""
    def three(value, whole):
        hundreds, tens, ones = value // 100, value // 10 % 10, value % 10
        said = [DIGITS[hundreds], "trăm"] if hundreds or whole else []
        if tens > 1:
            said += [DIGITS[tens], "mươi"]
        elif tens:
            said.append("mười")
        elif ones and said:
            said.append("lẻ")
        if ones:
            said.append({(True, 1): "mốt", (True, 5): "lăm"}.get((tens > 1, ones),
                                                                 "lăm" if tens and ones == 5 else DIGITS[ones]))
        return said

    groups = [(10**9, "tỷ"), (10**6, "triệu"), (10**3, "nghìn"), (1, "")]
    said = []
    for size, name in groups:
        value = number // size % 1000
        if value:
            said += three(value, bool(said)) + [name]
    return " ".join(said).strip().capitalize() + " đồng"


def dotted(number):
    return f"{number:,}".replace(",", ".")


class Words:
    def __init__(self, rng):
        self.rng = rng
        self.year = rng.randint(2019, 2026)

    def one(self, things):
        return self.rng.choice(things)

    def some(self, things, count):
        return self.rng.sample(things, min(count, len(things)))

    def number(self, low, high):
        return self.rng.randint(low, high)

    def man(self):
        return f"{self.one(FAMILIES)} {self.one(MEN)} {self.one(HIS)}"

    def woman(self):
        return f"{self.one(FAMILIES)} {self.one(WOMEN)} {self.one(HERS)}"

    def person(self):
        return self.man() if self.rng.random() < 0.5 else self.woman()

    def date(self):
        return f"{self.number(1, 28):02}/{self.number(1, 12):02}/{self.year}"

    def long_date(self):
        return f"ngày {self.number(1, 28):02} tháng {self.number(1, 12):02} năm {self.year}"

    def english_date(self):
        month = self.one(
            "January February March April May June July August September October November December".split())
        return f"{month} {self.number(1, 28)}, {self.year}"

    def money(self, low=100, high=90000):
        return self.number(low, high) * 1000

    def phone(self):
        return f"0{self.number(200, 999)} {self.number(100, 999)} {self.number(100, 999)}"

    def firm(self):
        return f"Công ty {self.one(['TNHH', 'Cổ phần'])} {self.one(TRADES)} {self.one(FIRMS)}"

    def address(self):
        return f"Số {self.number(2, 480)} đường {self.one(STREETS)}, phường {self.one(PLACES)}, {self.one(PROVINCES)}"

    def fill(self, sentence):
        return sentence.format(task=self.one(TASKS), year=self.year, office=self.one(DEPARTMENTS), date=self.date(),
                               money=dotted(self.money()), person=self.person(), man=self.man(), woman=self.woman(),
                               phone=self.phone(), n=self.number(2, 36), street=self.one(STREETS),
                               province=self.one(PROVINCES), pct=f"{self.number(1, 40)},{self.number(1, 9)}",
                               edate=self.english_date(), usd=f"{self.number(900, 99000):,}.{self.number(10, 99)}")

    def prose(self, count, bank=SENTENCES):
        return " ".join(self.fill(sentence) for sentence in self.some(bank, count))
