"""Made-up people. What they say of themselves is marked, so that the drawn page knows where it stands."""
import re

PERSONAL, EITHER, END = "\ue001", "\ue002", "\ue000"  # around a text; `EITHER` may be covered or not

FAMILIES = (
    "Nguyễn Trần Lê Phạm Hoàng Huỳnh Phan Vũ Võ Đặng Bùi Đỗ Hồ Ngô Dương Lý Trịnh Đinh Mai Tạ Lương Châu Cao Quách "
    "Đoàn Tô Hà Thái La Kiều Từ Văn Lâm Tăng Khổng Nghiêm Triệu Lưu Phùng Bạch Chu Vương Đào Tống Mạc Thân Âu Ông "
    "Giáp Ninh Cù Doãn Đàm Lều Nông Hứa Lò Sùng Vàng Giàng Quàng Cầm Thạch Kim Danh Sơn"
).split()
MEN = (
    "Văn Hữu Đức Minh Quốc Công Thanh Xuân Đình Ngọc Quang Trọng Bá Duy Anh Tiến Viết Khắc Thế Gia Nhật Hoàng Bảo Sỹ "
    "Mạnh"
).split()
WOMEN = (
    "Thị Thị Thị Thị Ngọc Thùy Thanh Kim Bích Mỹ Hồng Diệu Phương Thu Khánh Tường Cẩm Như Ánh Thị Minh Thị Thị Lệ"
).split()
HIS = (
    "Hùng Dũng Tuấn Sơn Long Khoa Phúc Tâm Thắng Vinh Bình Hải Nghĩa Lộc Kiên Toàn Đạt Trường Cường Hiếu Khánh Ưng "
    "Quyết Thịnh Chiến Hưng Luân Nhân Tài Phát Trí Thái Thuận Vũ Giang Huy Khải Tiệp Đông Lực Quý Thọ An Bách Chinh "
    "Duẩn Đăng Hanh"
).split()
HERS = (
    "Hoa Lan Hương Mai Thảo Trang Yến Oanh Nhung Huệ Ngân Vân Thủy Hạnh Nga Liên Loan Quỳnh Trâm Uyên Hiền Tuyết "
    "Xuyến Thúy Dung Đào Giang Hằng Hậu Hòa Khuyên Lý Ly Mận My Nhi Phượng Quyên Sen Thoa Thơm Tình Trinh Tươi Vy "
    "Xuân Gấm Bưởi"
).split()
STREETS = (
    "Lê Lợi|Trần Hưng Đạo|Nguyễn Trãi|Hai Bà Trưng|Phan Bội Châu|Điện Biên Phủ|Lý Thường Kiệt|Quang Trung|"
    "Hoàng Hoa Thám|Cách Mạng Tháng Tám|Nguyễn Thị Minh Khai|30 Tháng 4|Tôn Đức Thắng|Phạm Ngũ Lão|Ngô Gia Tự|"
    "Lạc Long Quân|Bà Triệu|Nguyễn Văn Cừ|Huỳnh Thúc Kháng|Trường Chinh|Đồng Khởi|Lê Duẩn|Kim Mã|Hàng Bông|"
    "Tân Kỳ Tân Quý|Xô Viết Nghệ Tĩnh"
).split("|")
WARDS = (
    "Hòa An|Tân Phú Đông|Mỹ Thạnh|Vĩnh Lộc|Đông Hưng|Phước Bình|Long Khánh|An Nhơn|Quảng Thành|Yên Lạc|Thủy Nguyên|"
    "Kỳ Sơn|Đức Phổ|Cẩm Giàng|Nghĩa Lộ|Hương Trà|Châu Thành|Bắc Bình|Tam Hiệp|Bình Trị Đông|Phú Lợi|Xuân Lộc|Đại Từ|"
    "Hưng Nguyên"
).split("|")
PROVINCES = (
    "Hà Nội|Hải Phòng|Đà Nẵng|Cần Thơ|Nghệ An|Quảng Ngãi|Lâm Đồng|Đồng Tháp|Thái Nguyên|Khánh Hòa|Đắk Lắk|"
    "Thành phố Hồ Chí Minh|TP. Hồ Chí Minh|Bắc Ninh|Vĩnh Long|Gia Lai|Lào Cai|Phú Thọ|Hưng Yên|Thanh Hóa|An Giang|Huế"
).split("|")
MARKS = str.maketrans("áàảãạăắằẳẵặâấầẩẫậéèẻẽẹêếềểễệíìỉĩịóòỏõọôốồổỗộơớờởỡợúùủũụưứừửữựýỳỷỹỵđ",
                      "a" * 17 + "e" * 11 + "i" * 5 + "o" * 17 + "u" * 11 + "y" * 5 + "d")


def personal(text):
    return f"{PERSONAL}{text}{END}"


def either(text):
    """Of an office, a firm or somebody who signs for one."""
    return f"{EITHER}{text}{END}"


def plain(text):
    return re.sub(f"[{PERSONAL}{EITHER}{END}]", "", text)


def without_accents(text):
    return "".join(letter.lower().translate(MARKS).upper() if letter.isupper() else letter.translate(MARKS) for letter in text)


class People:
    """Draws what papers say of people from a seeded random.Random, each value marked as personal."""

    def __init__(self, rng):
        self.rng = rng
        self.phone_form = rng.choice(["{}{}{}", "{} {} {}", "{}.{}.{}", "{}{}{}"])

    def digits(self, count):
        return "".join(self.rng.choices("0123456789", k=count))

    def raw_name(self, woman=None):
        woman = self.rng.random() < 0.5 if woman is None else woman
        middles, given = (WOMEN, HERS) if woman else (MEN, HIS)
        words = [self.rng.choice(FAMILIES), self.rng.choice(middles), self.rng.choice(given)]
        if self.rng.random() < 0.25:
            words.insert(2, self.rng.choice(given))
        elif self.rng.random() < 0.08:
            del words[1]
        return " ".join(words)

    def name(self, woman=None):
        return personal(self.raw_name(woman))

    def signer(self):
        return either(self.raw_name())

    def birth(self, first=1950, last=2004, form="{:02}/{:02}/{}"):
        return personal(form.format(self.rng.randint(1, 28), self.rng.randint(1, 12), self.rng.randint(first, last)))

    def year(self, first=1950, last=2004):
        return personal(self.rng.randint(first, last))

    def raw_home(self, street=None):
        rng, province = self.rng, self.rng.choice(PROVINCES)
        if rng.random() < 0.6 if street is None else street:
            house = rng.choice(["{}", "Số {}", "{}/{}", "Số {} ngõ {}", "{}A", "Số nhà {}"]).format(rng.randint(2, 480), rng.randint(2, 90))
            way = rng.choice(["đường ", "", "phố ", ""])
            return f"{house} {way}{rng.choice(STREETS)}, {rng.choice(['phường', 'P.'])} {rng.choice(WARDS)}, {province}"
        village = rng.choice(["Thôn {}", "Ấp {}", "Tổ {}", "Xóm {}", "Khu phố {}"]).format(rng.randint(1, 12))
        return f"{village}, xã {rng.choice(WARDS)}, {'tỉnh ' if rng.random() < 0.5 and 'ồ' not in province else ''}{province}"

    def home(self, street=None):
        return personal(self.raw_home(street))

    def raw_phone(self):
        return self.phone_form.format(f"0{self.rng.choice('35789')}{self.digits(2)}", self.digits(3), self.digits(3))

    def phone(self):
        return personal(self.raw_phone())

    def identity(self):
        """Of a citizen: 12 digits."""
        return personal(f"0{self.rng.randint(10, 96)}{self.rng.randint(0, 3)}{self.digits(8)}")

    def mail(self, name=""):
        words = without_accents(plain(name) or self.raw_name()).lower().split()
        user = self.rng.choice([words[-1] + words[0], ".".join(words[-2:]), words[0] + "_" + words[-1]]) + self.rng.choice(["", self.digits(2)])
        return personal(f"{user}@{self.rng.choice(['gmail.com', 'yahoo.com.vn', 'outlook.com', 'vnmail.net', 'hotmail.com'])}")

    def tax(self):
        """Of a person."""
        return personal("8" + self.digits(9))

    def account(self):
        return personal(self.digits(self.rng.choice([9, 10, 12, 13, 14])))
