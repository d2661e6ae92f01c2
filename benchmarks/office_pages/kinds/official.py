"""Papers of Vietnamese authorities: letters, decisions, reports."""
from kinds.known import SIGN, kind
from words import PROVINCES, TASKS, dotted


def state(p, w, sign):
    place = w.one(["Hòa An", "Tân Lập", "Mỹ Thạnh", "Đông Hưng", "Kỳ Sơn"])
    office = w.one([
        f"Ủy ban nhân dân\nxã {place}", f"Trường THCS {place}", f"Trung tâm Y tế {place}",
        f"Phòng Tài chính\nhuyện {place}"
    ])
    over = "" if "\n" in office else w.one(["Sở Nội vụ", f"UBND huyện {w.one(['Yên Lạc', 'Đức Phổ', 'Châu Thành'])}"])
    number = f"Số: {w.number(3, 980)}/{sign}"
    p.state(office.replace("\n", " "), number, over, place, w.long_date())
    return office.replace("\n", " "), place


RECIPIENTS = [
    "Như trên", "Như Điều 3", "Lưu: VT", "Các phòng, ban", "Thường trực Đảng ủy", "Đăng trang thông tin", "Lưu: VT, HC",
    "Sở Nội vụ (để báo cáo)"
]


@kind
def cong_van(p, w):
    office, place = state(p, w, "UBND-VP")
    p.line(f"V/v {w.one(TASKS)}", size=p.size - 1, left=1)
    p.line(f"Kính gửi: {w.one(['Các phòng, ban trực thuộc', 'Sở Kế hoạch và Đầu tư', w.firm()])}", "center", before=8,
           after=8)
    for _ in range(p.many(3, 6)):
        p.prose(w.prose(w.number(1, 3)))
    p.prose("Trân trọng./.")
    p.signed((w.one(["KT. CHỦ TỊCH\nPHÓ CHỦ TỊCH", "CHỦ TỊCH", "TL. GIÁM ĐỐC\nTRƯỞNG PHÒNG"]), "", w.person()),
             recipients=w.some(RECIPIENTS, 4))


@kind
def quyet_dinh(p, w):
    office, place = state(p, w, "QĐ-UBND")
    p.title("QUYẾT ĐỊNH", f"Về việc {w.one(TASKS)}")
    p.line("CHỦ TỊCH " + office.upper(), "center", bold=True)
    for _ in range(p.many(2, 4)):
        p.line(
            f"Căn cứ {w.one(['Luật', 'Nghị định', 'Quyết định', 'Thông tư'])} số {w.number(2, 180)}/{w.number(2010, 2025)} về {w.one(TASKS)};",
            "both", indent=1, italic=True)
    p.line("QUYẾT ĐỊNH:", "center", bold=True, before=6)
    for article in range(1, p.many(3, 5) + 1):
        p.prose(f"**Điều {article}.** {w.prose(w.number(1, 2))}")
    p.signed((w.one(["CHỦ TỊCH", "KT. CHỦ TỊCH\nPHÓ CHỦ TỊCH"]), "", w.person()), recipients=w.some(RECIPIENTS, 3))


@kind
def bao_cao_thong_ke(p, w):
    state(p, w, "BC-TK")
    p.title("BÁO CÁO", f"Kết quả {w.one(TASKS)} {w.one(['quý I', 'quý III', '6 tháng đầu năm'])} năm {w.year}")
    p.prose(w.prose(2))
    rows = [["TT", "Đơn vị", "Kế hoạch", None, "Thực hiện", None, "Tỷ lệ (%)"],
            ["^", "^", "Số hồ sơ", "Kinh phí", "Số hồ sơ", "Kinh phí", "^"]]
    for index, place in enumerate(w.some(PROVINCES, p.many(6, 11))):
        plan, done = w.number(40, 900), w.number(30, 900)
        rows.append([
            str(index + 1), place,
            str(plan),
            dotted(w.money()),
            str(done),
            dotted(w.money()), f"{done * 100 / plan:.1f}".replace(".", ",")
        ])
    p.table(rows, [1, 4, 2, 2.4, 2, 2.4, 2], w.one(["grid", "grid", "dots between", "dotted"]), "clrrrrr", head=2)
    p.prose(w.prose(2))
    p.signed(("NGƯỜI LẬP BIỂU", SIGN, w.person()), ("THỦ TRƯỞNG ĐƠN VỊ", "(Ký tên, đóng dấu)", w.person()))


@kind
def bien_ban(p, w):
    state(p, w, "BB-HC")
    people = [w.person() for _ in range(3)]
    p.title("BIÊN BẢN", f"Họp về việc {w.one(TASKS)}")
    p.lines(f"Hôm nay, hồi {w.number(7, 16)} giờ {w.number(10, 50)} phút, {w.long_date()}, tại {w.address()}.",
            "**I. Thành phần tham dự**", f"1. Ông (bà) {people[0]} – Chủ trì;", f"2. Ông (bà) {people[1]} – Thư ký;",
            f"3. Đại diện {w.firm()}.", "**II. Nội dung**")
    for _ in range(p.many(3, 5)):
        p.prose("- " + w.prose(1))
    p.prose(
        f"Cuộc họp kết thúc lúc {w.number(9, 17)} giờ {w.number(10, 50)} cùng ngày, biên bản đã được đọc lại cho mọi người cùng nghe và nhất trí ký tên."
    )
    p.signed(("THƯ KÝ", SIGN, people[1]), ("CHỦ TRÌ", SIGN, people[0]))


@kind
def quy_che(p, w):
    p.title("QUY CHẾ", f"Về {w.one(TASKS)}")
    article = 1
    for chapter in ("I", "II"):
        p.line(f"Chương {chapter}", "center", bold=True, after=0)
        p.line(w.one(["QUY ĐỊNH CHUNG", "TỔ CHỨC THỰC HIỆN", "QUYỀN VÀ NGHĨA VỤ"]), "center", bold=True)
        for _ in range(p.many(2, 3)):
            p.line(
                f"Điều {article}. {w.one(['Phạm vi áp dụng', 'Nguyên tắc làm việc', 'Trách nhiệm của các đơn vị', 'Khen thưởng, kỷ luật'])}",
                bold=True, indent=1)
            for point in range(1, w.number(2, 3)):
                p.prose(f"{point}. {w.prose(1)}")
            p.prose(f"a) {w.prose(1)}")
            article += 1
    p.signed(("TM. HỘI ĐỒNG QUẢN TRỊ\nCHỦ TỊCH", "", w.person()))


@kind
def giay_moi(p, w):
    office, place = state(p, w, "GM-VP")
    p.title("GIẤY MỜI", size=p.size + 6)
    p.line(f"Kính gửi: Ông (bà) {w.person()}", "center")
    p.prose(f"{office} trân trọng kính mời Ông (bà) tới dự buổi họp về {w.one(TASKS)}.")
    p.lines(f"**Thời gian:** {w.number(7, 15)} giờ {w.one(['00', '30'])}, {w.long_date()}",
            f"**Địa điểm:** {w.address()}", f"**Chủ trì:** {w.person()}", left=1)
    p.prose(w.prose(2))
    p.signed((w.one(["TL. CHỦ TỊCH\nCHÁNH VĂN PHÒNG", "HIỆU TRƯỞNG", "GIÁM ĐỐC"]), "", w.person()),
             recipients=w.some(RECIPIENTS, 3))


@kind
def danh_sach(p, w):
    state(p, w, "DS-TH")
    p.title("DANH SÁCH", f"Người tham gia {w.one(TASKS)}")
    rows = [[str(i + 1), w.person(), w.date(),
             w.one(["Nam", "Nữ"]), w.one(PROVINCES), ""] for i in range(p.many(12, 20))]
    p.table([["STT", "Họ và tên", "Ngày sinh", "Giới tính", "Quê quán", "Ghi chú"], *rows], [1, 4.5, 2.4, 1.5, 3.6, 2],
            w.one(["grid", "grid", "dotted", "columns"]), "clccll")
    p.signed(("NGƯỜI LẬP", "", w.person()), ("TRƯỞNG BAN", "", w.person()))
