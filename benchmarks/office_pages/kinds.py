"""The kinds of office papers: each function sets one on a Paper `p`, with Words `w`."""
from words import ENGLISH, GOODS, PROVINCES, SENTENCES, STREETS, TASKS, dotted, spelled

SIGN = "(Ký, ghi rõ họ tên)"
KINDS = {}


def kind(draw):
    KINDS[draw.__name__.replace("_", "-")] = draw
    return draw


def goods(w, count):
    """Rows of number, name, unit, count, price, sum; and their total."""
    rows, total = [], 0
    for index, (name, unit) in enumerate(w.some(GOODS, count)):
        amount, price = w.number(1, 80), w.money(5, 2500)
        total += amount * price
        rows.append([str(index + 1), name, unit, str(amount), dotted(price), dotted(amount * price)])
    return rows, total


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
def hop_dong(p, w):
    p.line("CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", "center", bold=True, after=0)
    p.line("Độc lập - Tự do - Hạnh phúc", "center", bold=True, under=True)
    p.title(f"HỢP ĐỒNG {w.one(['MUA BÁN HÀNG HÓA', 'CUNG CẤP DỊCH VỤ', 'THUÊ KHO'])}",
            f"Số: {w.number(1, 300)}/{w.year}/HĐMB")
    people = [w.person(), w.person()]
    for side, name, person in zip("AB", (w.firm(), w.firm()), people):
        p.line(f"**BÊN {side}: {name.upper()}**")
        p.lines(f"Địa chỉ: {w.address()}",
                f"Mã số thuế: {w.number(3 * 10**8, 4 * 10**9):010}     Điện thoại: {w.phone()}",
                f"Người đại diện: {person}     Chức vụ: Giám đốc")
    for article, name in enumerate(
            w.some(["Nội dung hợp đồng", "Giá cả và thanh toán", "Giao nhận", "Trách nhiệm các bên", "Bảo hành"],
                   p.many(3, 4))):
        p.line(f"Điều {article + 1}. {name}", bold=True)
        p.prose(w.prose(w.number(1, 2)))
    p.signed(("ĐẠI DIỆN BÊN A", w.one([SIGN, "Giám đốc"]), people[0]),
             ("ĐẠI DIỆN BÊN B", w.one([SIGN, "Giám đốc"]), people[1]))


@kind
def hoa_don(p, w):
    p.sides([(w.firm().upper(), {"bold": True, "align": "left"}), (w.address(), {"size": 9, "align": "left"}),
             (f"MST: {w.number(10**8, 10**9):010}", {"size": 9, "align": "left"})],
            [(f"Mẫu số: 01GTKT{w.number(1, 9)}/001", {"size": 9}), (f"Ký hiệu: AB/{w.year % 100}E", {"size": 9}),
             (f"Số: {w.number(1, 99999):07}", {"size": 11, "bold": True})], widths=[7, 3])
    p.title("HÓA ĐƠN GIÁ TRỊ GIA TĂNG", f"Ngày {w.number(1, 28):02} tháng {w.number(1, 12):02} năm {w.year}")
    p.lines(f"Họ tên người mua hàng: {w.person()}", f"Tên đơn vị: {w.firm()}", f"Địa chỉ: {w.address()}",
            "Hình thức thanh toán: TM/CK")
    rows, total = goods(w, p.many(4, 9))
    tax = total // 10
    rows = [["STT", "Tên hàng hóa, dịch vụ", "Đơn vị tính", "Số lượng", "Đơn giá", "Thành tiền"], *rows,
            *[[""] * 6] * w.number(0, 3)]
    p.table(rows, [1, 5.5, 1.6, 1.6, 2.2, 2.6], w.one(["columns", "columns", "grid", "dots between"]), "clcrrr")
    p.table([["Cộng tiền hàng:", dotted(total)], ["Thuế suất GTGT: 10%     Tiền thuế GTGT:",
                                                  dotted(tax)], ["Tổng cộng tiền thanh toán:",
                                                                 dotted(total + tax)]], [11, 3],
            w.one(["grid", "rows", "none"]), "rr", head=0)
    p.line(f"Số tiền viết bằng chữ: {spelled(total + tax)}.", italic=True)
    p.signed(("Người mua hàng", SIGN, w.person()), ("Người bán hàng", "(Ký, đóng dấu, ghi rõ họ tên)", w.person()))


@kind
def bao_gia(p, w):
    firm = w.firm()
    p.lines(firm.upper(), bold=True, size=p.size + 1, after=0)
    p.lines(f"{w.address()}",
            f"Điện thoại: {w.phone()} – Email: kinhdoanh@{w.one(['phuthinh', 'viettin', 'saomai'])}.vn", size=10,
            after=0)
    p.title("BẢNG BÁO GIÁ", f"Kính gửi: {w.firm()}")
    p.prose(f"{firm} xin gửi đến Quý khách hàng bảng báo giá như sau:")
    rows, total = goods(w, p.many(5, 10))
    p.table([["STT", "Tên hàng", "ĐVT", "Số lượng", "Đơn giá\n(đồng)", "Thành tiền\n(đồng)"], *rows,
             ["Tổng cộng", None, None, None, None, dotted(total)]], [1, 5.5, 1.4, 1.6, 2.2, 2.6],
            w.one(["grid", "rows", "dots between"]), "clcrrr")
    p.lines("Ghi chú:", f"- Giá trên chưa bao gồm thuế GTGT {w.one([8, 10])}%.",
            f"- Báo giá có hiệu lực trong {w.number(7, 45)} ngày.", f"- Giao hàng tại {w.address()}.")
    p.signed((w.one(["GIÁM ĐỐC", "TRƯỞNG PHÒNG KINH DOANH"]), "(Ký tên, đóng dấu)", w.person()))


@kind
def bang_gia_khong_ke(p, w):
    p.title(f"BẢNG GIÁ {w.one(['BÁN LẺ', 'VẬT TƯ', 'HÀNG TẾT'])} THÁNG {w.number(1, 12)}/{w.year}", w.firm())
    rows = [[name, unit, dotted(w.money(5, 900)), dotted(w.money(5, 900))]
            for name, unit in w.some(GOODS, p.many(14, 24))]
    p.table([["Mặt hàng", "Đơn vị", "Giá sỉ", "Giá lẻ"], *rows], [6, 2, 2.5, 2.5], "none", "lcrr")
    p.line(f"Giá áp dụng từ ngày {w.date()} cho đến khi có thông báo mới.", italic=True)


def accounts(w, names):
    return [[
        name, f"{code}",
        w.one(["", "V.01", "V.02", "VI.3"]),
        dotted(w.money(10**4, 9 * 10**6)) if w.number(0, 9) else "-",
        dotted(w.money(10**4, 9 * 10**6))
    ] for code, name in names]


@kind
def can_doi_ke_toan(p, w):
    p.sides([(w.firm(), {"align": "left", "bold": True}), (w.address(), {"align": "left", "size": 9})],
            [("Mẫu số B 01 - DN", {"bold": True}),
             ("(Ban hành theo Thông tư số 200/2014/TT-BTC)", {"size": 9, "italic": True})])
    p.title("BẢNG CÂN ĐỐI KẾ TOÁN", f"Tại ngày 31 tháng 12 năm {w.year}")
    p.line("Đơn vị tính: đồng", "right", italic=True, size=10)
    names = [(100, "A - TÀI SẢN NGẮN HẠN"), (110, "I. Tiền và các khoản tương đương tiền"), (111, "1. Tiền"),
             (112, "2. Các khoản tương đương tiền"), (120, "II. Đầu tư tài chính ngắn hạn"),
             (130, "III. Các khoản phải thu ngắn hạn"), (131, "1. Phải thu ngắn hạn của khách hàng"),
             (132, "2. Trả trước cho người bán ngắn hạn"), (140, "IV. Hàng tồn kho"), (150, "V. Tài sản ngắn hạn khác"),
             (200, "B - TÀI SẢN DÀI HẠN"), (220, "II. Tài sản cố định"), (222, "- Nguyên giá"),
             (223, "- Giá trị hao mòn lũy kế"), (270, "TỔNG CỘNG TÀI SẢN"), (300, "C - NỢ PHẢI TRẢ"),
             (311, "1. Phải trả người bán ngắn hạn"), (400, "D - VỐN CHỦ SỞ HỮU"), (411, "1. Vốn góp của chủ sở hữu"),
             (440, "TỔNG CỘNG NGUỒN VỐN")]
    names = [one for one in names if w.number(0, 9) < 9 * p.room]
    p.table([["Chỉ tiêu", "Mã số", "Thuyết minh", "Số cuối năm", "Số đầu năm"], *accounts(w, names)],
            [6, 1.2, 1.5, 3, 3], w.one(["grid", "rows", "columns", "none"]), "lccrr", size=10)
    p.line(f"Lập, {w.long_date()}", "right", italic=True)
    p.signed(("Người lập biểu", SIGN, w.person()), ("Kế toán trưởng", SIGN, w.person()),
             ("Giám đốc", "(Ký, đóng dấu)", w.person()))


@kind
def ket_qua_kinh_doanh(p, w):
    p.line(w.firm().upper(), bold=True)
    p.title("BÁO CÁO KẾT QUẢ HOẠT ĐỘNG KINH DOANH", f"Năm {w.year}")
    names = [("01", "1. Doanh thu bán hàng và cung cấp dịch vụ"), ("02", "2. Các khoản giảm trừ doanh thu"),
             ("10", "3. Doanh thu thuần"), ("11", "4. Giá vốn hàng bán"), ("20", "5. Lợi nhuận gộp"),
             ("21", "6. Doanh thu hoạt động tài chính"), ("22", "7. Chi phí tài chính"), ("25", "8. Chi phí bán hàng"),
             ("26", "9. Chi phí quản lý doanh nghiệp"), ("30", "10. Lợi nhuận thuần"),
             ("50", "11. Tổng lợi nhuận kế toán trước thuế"), ("60", "12. Lợi nhuận sau thuế")]
    p.table([["CHỈ TIÊU", "Mã số", "Thuyết minh", "Năm nay", "Năm trước"], *accounts(w, names)], [6, 1.2, 1.5, 3, 3],
            w.one(["rows", "none", "grid"]), "lccrr", size=10, pad=w.one([0, 2, 3]))
    p.prose(w.prose(1))
    p.signed(("Người lập", SIGN, w.person()), ("Kế toán trưởng", SIGN, w.person()),
             ("Tổng Giám đốc", "(Ký, đóng dấu)", w.person()))


def cash(p, w, name, who, five):
    total = w.money(200, 95000)
    p.sides([(w.firm(), {"align": "left", "bold": True}), (w.address(), {"align": "left", "size": 9})],
            [(f"Mẫu số 0{w.number(1, 2)} - TT", {"bold": True}),
             ("(Ban hành theo Thông tư số 133/2016/TT-BTC)", {"size": 9, "italic": True})])
    p.title(name, w.long_date().capitalize(), size=16)
    p.line(f"Quyển số: {w.number(1, 20):02}     Số: {w.number(1, 900):05}     Nợ: 111     Có: {w.one([131, 511, 642])}",
           "right", size=10)
    p.lines(f"Họ và tên {who}: {w.person()}", f"Địa chỉ: {w.address()}",
            f"Lý do: {w.one(['Thu tiền bán hàng', 'Thanh toán', 'Tạm ứng'])} {w.one(TASKS)}",
            f"Số tiền: {dotted(total)} đồng", f"(Viết bằng chữ): {spelled(total)}",
            f"Kèm theo: {w.number(1, 5):02} chứng từ gốc.")
    p.line(w.long_date().capitalize(), "right", italic=True)
    p.signed(*[(office, SIGN if office != "Giám đốc" else "(Ký, đóng dấu)", w.person()) for office in five], room=3)
    p.line(f"Đã nhận đủ số tiền (viết bằng chữ): {spelled(total)}", size=10)


@kind
def phieu_thu(p, w):
    cash(p, w, "PHIẾU THU", "người nộp tiền",
         ["Giám đốc", "Kế toán trưởng", "Người nộp tiền", "Người lập phiếu", "Thủ quỹ"])


@kind
def phieu_chi(p, w):
    cash(p, w, "PHIẾU CHI", "người nhận tiền",
         ["Giám đốc", "Kế toán trưởng", "Thủ quỹ", "Người lập phiếu", "Người nhận tiền"][:w.number(4, 5)])


@kind
def uy_nhiem_chi(p, w):
    total = w.money(1000, 900000)
    p.sides([("NGÂN HÀNG " + w.one(["PHƯƠNG ĐÔNG XANH", "TÍN NGHĨA", "HÒA PHÁT TRIỂN"]), {"bold": True}),
             (f"Chi nhánh {w.one(PROVINCES)}", {})], [("ỦY NHIỆM CHI", {"bold": True, "size": 16}),
                                                      (f"Số: {w.number(10, 999)}     Ngày: {w.date()}", {})])
    for who in ("Đơn vị trả tiền", "Đơn vị thụ hưởng"):
        account = " ".join(str(w.number(1000, 9999)) for _ in range(3))
        p.table([[who, w.firm()], ["Số tài khoản", account],
                 ["Tại ngân hàng", f"{w.one(['Tín Nghĩa', 'Hòa Phát Triển'])}, chi nhánh {w.one(PROVINCES)}"]], [3, 9],
                w.one(["grid", "rows"]), "ll", head=0, pad=2)
    p.table([["Số tiền bằng số", f"{dotted(total)} VND"], ["Số tiền bằng chữ", spelled(total)],
             ["Nội dung", f"Thanh toán {w.one(TASKS)} theo hóa đơn số {w.number(1, 9999):07}"]], [3, 9], "grid", "ll",
            head=0, pad=2)
    p.signed(("KẾ TOÁN TRƯỞNG", "(Ký, họ tên)", w.person()), ("CHỦ TÀI KHOẢN", "(Ký, đóng dấu)", w.person()),
             ("GIAO DỊCH VIÊN", "(Ký, họ tên)", w.person()))


@kind
def phieu_xuat_kho(p, w):
    p.sides([(w.firm(), {"align": "left", "bold": True}),
             (f"Bộ phận: {w.one(['Kho A', 'Kho vật tư', 'Phân xưởng 2'])}", {"align": "left", "size": 10})],
            [("Mẫu số 02 - VT", {"bold": True}), (f"Số: XK{w.number(1, 900):04}", {"size": 10})])
    p.title("PHIẾU XUẤT KHO", w.long_date().capitalize())
    p.lines(
        f"- Họ và tên người nhận hàng: {w.person()}     Bộ phận: {w.one(['Phân xưởng 1', 'Tổ cơ điện', 'Đội xây lắp'])}",
        f"- Lý do xuất kho: {w.one(TASKS)}",
        f"- Xuất tại kho: {w.one(['Kho A', 'Kho vật tư'])}     Địa điểm: {w.one(PROVINCES)}")
    rows, total = goods(w, p.many(4, 9))
    rows = [[r[0], r[1], f"VT{w.number(100, 999)}", r[2], r[3], r[3], r[4], r[5]] for r in rows]
    p.table(
        [["STT", "Tên, nhãn hiệu, quy cách vật tư", "Mã số", "Đơn vị tính", "Số lượng", None, "Đơn giá", "Thành tiền"],
         ["^", "^", "^", "^", "Yêu cầu", "Thực xuất", "^", "^"], *rows,
         ["", "Cộng", "x", "x", "x", "x", "x", dotted(total)]], [1, 4.6, 1.5, 1.4, 1.4, 1.4, 2, 2.4],
        w.one(["grid", "grid", "dots between"]), "clccrrrr", size=10, head=2)
    p.lines(f"- Tổng số tiền (viết bằng chữ): {spelled(total)}", f"- Số chứng từ gốc kèm theo: {w.number(1, 4)}")
    p.signed(
        *[(office, "(Ký, họ tên)", w.person())
          for office in ["Người lập phiếu", "Người nhận hàng", "Thủ kho", "Kế toán trưởng", "Giám đốc"]], room=3)


@kind
def sao_ke(p, w):
    p.line(f"NGÂN HÀNG {w.one(['TÍN NGHĨA', 'PHƯƠNG ĐÔNG XANH'])}", bold=True, size=p.size + 2)
    p.title("SAO KÊ TÀI KHOẢN", f"Từ ngày 01/{w.number(1, 6):02}/{w.year} đến ngày 30/{w.number(7, 12):02}/{w.year}")
    balance = w.money(10**4, 10**6)
    p.lines(f"Chủ tài khoản: {w.person().upper()}", f"Số tài khoản: {w.number(10**11, 10**12)}     Loại tiền: VND",
            f"Số dư đầu kỳ: {dotted(balance)}")
    rows = []
    for day in sorted(w.number(1, 30) for _ in range(p.many(9, 16))):
        amount, paid = w.money(20, 9000), w.number(0, 1)
        balance += -amount if paid else amount
        what = w.one(["Chuyển tiền đến từ", "Thanh toán cho", "CT nhanh 247 đến", "Rút tiền ATM -"
                      ]) + " " + w.person().upper()
        rows.append([
            f"{day:02}/{w.number(1, 12):02}/{w.year}", f"FT{w.number(10**8, 10**9)}", what,
            dotted(amount) if paid else "", "" if paid else dotted(amount),
            dotted(balance)
        ])
    p.table([["Ngày", "Số giao dịch", "Diễn giải", "Ghi nợ", "Ghi có", "Số dư"], *rows], [2.1, 2.5, 4.6, 2.1, 2.1, 2.6],
            w.one(["grid", "rows", "none"]), "lllrrr", size=9)
    p.line("Chứng từ này được in từ hệ thống và không cần chữ ký.", italic=True, size=9)


@kind
def bang_luong(p, w):
    p.line(w.firm().upper(), bold=True)
    p.title(f"BẢNG THANH TOÁN TIỀN LƯƠNG THÁNG {w.number(1, 12)} NĂM {w.year}")
    head = [
        "STT", "Họ và tên", "Hệ số lương", "Ngày công thực tế", "Phụ cấp ăn ca", "Lương chính", "Khấu trừ bảo hiểm",
        "Thực lĩnh"
    ]
    rows = [[
        str(i + 1),
        w.person(), f"{w.number(2, 6)},{w.number(10, 99)}",
        str(w.number(15, 26)),
        dotted(w.money(200, 900)),
        dotted(w.money(4000, 19000)),
        dotted(w.money(200, 1500)),
        dotted(w.money(4000, 20000))
    ] for i in range(p.many(9, 16))]
    p.table([head, *rows], [1, 4.2, 1.2, 1.2, 1.9, 2.2, 2, 2.3], "grid", "clccrrrr", size=10, turned=w.number(0, 2) > 0)
    p.line(f"{w.one(PROVINCES)}, {w.long_date()}", "right", italic=True)
    p.signed(("Người lập biểu", SIGN, w.person()), ("Kế toán trưởng", SIGN, w.person()),
             ("Giám đốc", "(Ký, đóng dấu)", w.person()))


@kind
def cham_cong(p, w):
    days = w.number(10, 16)
    p.title("BẢNG CHẤM CÔNG",
            f"Tháng {w.number(1, 12):02} năm {w.year} – {w.one(['Tổ 1', 'Phòng Kỹ thuật', 'Đội xe'])}")
    rows = [[str(i + 1), w.person(), *[w.one("++++++++PO") for _ in range(days)],
             str(w.number(8, days))] for i in range(p.many(8, 14))]
    p.table([["TT", "Họ và tên", *[str(d + 1) for d in range(days)], "Cộng"], *rows], [1, 5, *[0.75] * days, 1.4],
            "grid", "cl" + "c" * (days + 1), size=9)
    p.line("Ký hiệu: + đi làm; P nghỉ phép; O ốm.", size=10)
    p.signed(("Người chấm công", SIGN, w.person()), ("Phụ trách bộ phận", SIGN, w.person()))


@kind
def thoi_khoa_bieu(p, w):
    p.title(f"THỜI KHÓA BIỂU LỚP {w.number(6, 12)}A{w.number(1, 9)}", f"Áp dụng từ ngày {w.date()}")
    subjects = "Toán|Ngữ văn|Tiếng Anh|Vật lý|Hóa học|Sinh học|Lịch sử|Địa lý|Tin học|Thể dục|GDCD|Công nghệ|Chào cờ|Sinh hoạt".split(
        "|")
    for half in ("Buổi sáng", "Buổi chiều"):
        p.line(half, bold=True)
        p.table([["Tiết", *[f"Thứ {d}" for d in ("hai", "ba", "tư", "năm", "sáu", "bảy")]],
                 *[[str(i + 1), *[w.one(subjects) for _ in range(6)]] for i in range(5)]], [1, *[2.5] * 6],
                w.one(["grid", "dotted"]), "ccccccc", pad=2)
    p.signed(("HIỆU TRƯỞNG", "", w.person()))


@kind
def phieu_xet_nghiem(p, w):
    p.sides([(f"BỆNH VIỆN ĐA KHOA {w.one(PROVINCES).upper()}", {"bold": True}), ("KHOA XÉT NGHIỆM", {})],
            [(f"Mã bệnh nhân: BN{w.number(10**5, 10**6)}", {"size": 10}),
             (f"Số phiếu: {w.number(100, 9999)}", {"size": 10})])
    p.title("PHIẾU KẾT QUẢ XÉT NGHIỆM")
    p.lines(
        f"Họ tên: **{w.person().upper()}**     Tuổi: {w.number(18, 90)}     Giới tính: {w.one(['Nam', 'Nữ'])}",
        f"Địa chỉ: {w.address()}",
        f"Chẩn đoán: {w.one(['Theo dõi viêm phổi', 'Tăng huyết áp', 'Đái tháo đường típ 2', 'Kiểm tra sức khỏe'])}")
    tests = [("Glucose", "3,9 - 6,4", "mmol/L"), ("Urê", "2,5 - 7,5", "mmol/L"), ("Creatinin", "62 - 120", "µmol/L"),
             ("Cholesterol toàn phần", "3,9 - 5,2", "mmol/L"), ("Triglycerid", "0,46 - 1,88", "mmol/L"),
             ("AST (GOT)", "≤ 37", "U/L"), ("ALT (GPT)", "≤ 40", "U/L"), ("Số lượng hồng cầu", "4,0 - 5,8", "T/L"),
             ("Số lượng bạch cầu", "4 - 10", "G/L"), ("Huyết sắc tố", "140 - 160", "g/L"),
             ("Tiểu cầu", "150 - 400", "G/L"), ("Acid uric", "180 - 420", "µmol/L"),
             ("Protein toàn phần", "65 - 82", "g/L")]
    rows = [[name, f"{w.number(1, 90)},{w.number(1, 9)}", normal, unit]
            for name, normal, unit in w.some(tests, p.many(8, 13))]
    p.table([["Tên xét nghiệm", "Kết quả", "Trị số bình thường", "Đơn vị"], *rows], [5, 2, 3.5, 2],
            w.one(["grid", "rows", "none", "dots between"]), "lccc")
    p.line(w.long_date().capitalize(), "right", italic=True)
    p.signed(("BÁC SĨ ĐIỀU TRỊ", "", w.person()), ("TRƯỞNG KHOA XÉT NGHIỆM", "", f"BS. {w.person()}"))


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
def ban_giao(p, w):
    p.state(w.firm(), f"Số: {w.number(1, 99):02}/BBBG")
    p.title("BIÊN BẢN BÀN GIAO TÀI SẢN")
    a, b = w.person(), w.person()
    p.lines(f"Bên giao: Ông (bà) {a} – {w.one(['Phòng Vật tư', 'Văn phòng'])}",
            f"Bên nhận: Ông (bà) {b} – {w.one(['Phân xưởng 2', 'Phòng Kỹ thuật'])}",
            "Hai bên cùng bàn giao các tài sản sau:")
    rows = [[
        str(i + 1), name, unit,
        str(w.number(1, 30)),
        w.one(["Mới 100%", "Còn dùng tốt", "Trầy xước nhẹ\nở mặt sau", "Hỏng, chờ\nthanh lý", ""])
    ] for i, (name, unit) in enumerate(w.some(GOODS, p.many(6, 12)))]
    p.table([["STT", "Tên tài sản", "Đơn vị", "Số lượng", "Tình trạng"], *rows], [1, 6, 1.6, 1.8, 3.6],
            w.one(["grid", "rows", "dotted"]), "clccl")
    p.prose(w.prose(1))
    p.signed(("BÊN GIAO", SIGN, a), ("BÊN NHẬN", SIGN, b), ("XÁC NHẬN CỦA LÃNH ĐẠO", "(Ký, đóng dấu)", w.person()))


@kind
def giay_khen(p, w):
    p.line("CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", "center", bold=True, size=14, after=0)
    p.line("Độc lập - Tự do - Hạnh phúc", "center", bold=True, under=True, size=14, after=30)
    p.line(f"GIÁM ĐỐC {w.firm().upper()}", "center", bold=True, size=15)
    p.line("TẶNG", "center", size=14, before=10)
    p.line(w.one(["GIẤY KHEN", "BẰNG KHEN", "GIẤY CHỨNG NHẬN"]), "center", bold=True, size=w.number(34, 48), before=10,
           after=16)
    p.line(f"Ông (bà): {w.person()}", "center", bold=True, size=18)
    p.line(f"{w.one(['Phòng Kỹ thuật', 'Phân xưởng 2', 'Phòng Kế toán'])}", "center", size=14)
    p.line(f"Đã có thành tích xuất sắc trong việc {w.one(TASKS)} năm {w.year}", "center", italic=True, size=14,
           after=20)
    p.line(f"Quyết định số: {w.number(10, 400)}/QĐ-KT      Vào sổ khen thưởng số: {w.number(1, 90)}", size=11)
    p.line(f"{w.one(PROVINCES)}, {w.long_date()}", "right", italic=True)
    p.signed(("GIÁM ĐỐC", "", w.person()), room=5)


@kind
def so_do_to_chuc(p, w):
    p.title("SƠ ĐỒ TỔ CHỨC", w.firm())
    one = lambda text: p.table([[text]], [1], "frame", "c", head=1)
    width, p.width = p.width, p.width / 3
    one(w.one(["HỘI ĐỒNG QUẢN TRỊ", "HỘI ĐỒNG THÀNH VIÊN"]))
    p.line("│", "center", after=0)
    one(f"GIÁM ĐỐC\n{w.person()}")
    p.line("│", "center", after=0)
    p.width = width
    boxes = w.some(
        ["Phòng Hành chính", "Phòng Kế toán", "Phòng Kỹ thuật", "Phòng Kinh doanh", "Phòng Nhân sự", "Phòng Vật tư"], 4)
    table = p.grid(1, [3, 1, 3, 1, 3, 1, 3], "none")
    for index, name in enumerate(boxes):
        cell = table.cell(0, 2 * index)
        p.write(cell.paragraphs[0], name, "center", bold=True, size=10)
        p.write(cell.add_paragraph(), f"{w.number(3, 30)} người", "center", size=10)
        p.box(cell)
    p.tables.clear()
    p.gap(10)
    p.prose(w.prose(3))


@kind
def don_xin(p, w):
    p.line("CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", "center", bold=True, after=0)
    p.line("Độc lập - Tự do - Hạnh phúc", "center", bold=True, under=True)
    p.title(f"ĐƠN {w.one(['XIN NGHỈ PHÉP', 'XIN XÁC NHẬN', 'ĐỀ NGHỊ TRỢ CẤP', 'KHIẾU NẠI'])}")
    person = w.person()
    p.line(f"Kính gửi: {w.firm()}", "center")
    p.lines(f"Tôi tên là: {person}     Sinh ngày: {w.date()}",
            f"CCCD số: {w.number(10**11, 10**12)}, cấp ngày {w.date()}", f"Nơi ở hiện nay: {w.address()}")
    p.prose(f"Nay tôi làm đơn này xin trình bày như sau: {w.prose(2)}")
    p.prose(w.prose(2))
    p.prose("Tôi xin cam đoan lời khai trên là đúng sự thật và chịu trách nhiệm trước pháp luật.")
    p.line(f"{w.one(PROVINCES)}, {w.long_date()}", "right", italic=True)
    p.signed(("XÁC NHẬN CỦA CƠ QUAN", "(Ký tên, đóng dấu)", w.person()), ("NGƯỜI LÀM ĐƠN", SIGN, person))


@kind
def to_khai_dong_cham(p, w):
    p.title(w.one(["PHIẾU ĐĂNG KÝ DỰ TUYỂN", "TỜ KHAI CẤP LẠI THẺ", "PHIẾU CUNG CẤP THÔNG TIN"]),
            "(Dùng chữ in hoa, viết rõ ràng)")
    fields = [
        "Họ và tên", "Ngày sinh", "Nơi sinh", "Dân tộc", "Quê quán", "Nơi thường trú", "Trình độ văn hóa",
        "Nghề nghiệp", "Họ tên cha", "Họ tên mẹ", "Điện thoại liên hệ", "Lý do đề nghị", "Mã số thuế", "Số tài khoản"
    ]
    for index, field in enumerate(w.some(fields, p.many(9, 13))):
        p.line(f"{index + 1}. {field}: " + (w.one([w.person(), w.address()]) if w.number(0, 3) == 0 else "\t"), after=5)
    p.line("Giới tính:  ☐ Nam   ☐ Nữ")
    p.prose("Tôi cam đoan những nội dung khai trên đây là đúng sự thật.")
    p.line("........, ngày ..... tháng ..... năm 20...", "right", italic=True)
    p.signed(("XÁC NHẬN CỦA ĐƠN VỊ", "(Ký tên, đóng dấu)", w.person()), ("NGƯỜI KHAI", SIGN, w.person()))


@kind
def de_thi(p, w):
    p.sides([(f"SỞ GD&ĐT {w.one(PROVINCES).upper()}", {}), (f"TRƯỜNG THPT {w.one(STREETS).upper()}", {"bold": True}),
             (f"Mã đề: {w.number(101, 499)}", {"bold": True})],
            [(f"ĐỀ KIỂM TRA HỌC KỲ {w.one(['I', 'II'])}", {"bold": True}),
             (f"Môn: {w.one(['Địa lý', 'Lịch sử', 'Tin học'])} – Lớp {w.number(10, 12)}", {}),
             (f"Thời gian làm bài: {w.one([45, 60, 90])} phút", {"italic": True})])
    p.line("Họ và tên thí sinh:\tSố báo danh:\t")
    for number in range(1, p.many(9, 12) + 1):
        p.line(
            f"**Câu {number}.** " + w.one([
                f"Tỉnh nào sau đây có diện tích lớn hơn {w.number(2, 15)} nghìn km²?",
                f"Đơn vị nào chịu trách nhiệm {w.one(TASKS)}?", f"Con đường nào dài hơn {w.number(2, 9)} km?"
            ]), after=0)
        answers = w.some(w.one([PROVINCES, STREETS]), 4)
        if w.number(0, 1):
            p.sides([(f"A. {answers[0]}", {"align": "left"})], [(f"B. {answers[1]}", {"align": "left"})],
                    [(f"C. {answers[2]}", {"align": "left"})], [(f"D. {answers[3]}", {"align": "left"})])
        else:
            p.lines(*[f"{letter}. {answer}" for letter, answer in zip("ABCD", answers)], left=0.8, after=0)
    p.line("---------- HẾT ----------", "center")


@kind
def bao_hai_cot(p, w):
    p.line(w.one(["BẢN TIN NỘI BỘ", "TIN TỨC ĐỊA PHƯƠNG", "ĐỜI SỐNG CÔNG NHÂN"]), "center", bold=True, size=24, after=2)
    p.line(f"Số {w.number(2, 300)} – {w.long_date()}", "center", italic=True, after=8)
    p.columns(2)
    for _ in range(p.many(4, 5)):
        p.line(w.one(TASKS).capitalize(), bold=True, size=p.size + 2, before=4, after=2)
        for _ in range(2):
            p.line(w.prose(2), "both", indent=0.5, size=10.5)
        p.line(w.person(), "right", bold=True, size=10)


@kind
def ly_lich(p, w):
    table = p.grid(1, [2.4, 9], "none")
    photo, head = table.rows[0].cells
    p.write(photo.paragraphs[0], w.one(["Ảnh 3 × 4", "Ảnh 4 × 6"]), "center", before=30, after=30, size=10)
    p.box(photo)
    person = w.person()
    p.write(head.paragraphs[0], "SƠ YẾU LÝ LỊCH", "center", bold=True, size=18, before=20)
    p.write(head.add_paragraph(), f"Họ và tên: {person.upper()}", "center", bold=True)
    p.gap(6)
    p.lines(f"Ngày sinh: {w.date()}     Nơi sinh: {w.one(PROVINCES)}", f"Thường trú: {w.address()}",
            f"Điện thoại: {w.phone()}     Email: {w.one(['lan', 'hung', 'minh'])}{w.number(70, 99)}@thu.vn")
    p.line("QUÁ TRÌNH CÔNG TÁC", bold=True, before=8)
    year = w.number(2005, 2012)
    rows = []
    for _ in range(p.many(3, 5)):
        rows.append([
            f"{w.number(1, 12):02}/{year} - {w.number(1, 12):02}/{year + 2}",
            w.firm(),
            w.one(["Nhân viên", "Trưởng nhóm", "Kế toán viên", "Kỹ sư"])
        ])
        year += 2
    p.table([["Thời gian", "Nơi làm việc", "Chức vụ"], *rows], [3.2, 7, 2.6], w.one(["grid", "none", "rows"]), "lll")
    p.line("KỸ NĂNG", bold=True)
    p.lines("• Tin học văn phòng, soạn thảo văn bản thành thạo", f"• Tiếng Anh: {w.one(['B1', 'B2', 'C1'])}",
            f"• Đã trực tiếp {w.one(TASKS)}")
    p.signed((f"XÁC NHẬN CỦA ĐỊA PHƯƠNG", "(Ký tên, đóng dấu)", w.person()), ("NGƯỜI KHAI", SIGN, person))


@kind
def thu_tieng_anh(p, w):
    firm = w.one(["GOLDEN LOTUS TRADING CO., LTD", "RED RIVER LOGISTICS JSC", "BLUE HARBOUR FURNITURE LTD"])
    p.line(firm, "center", bold=True, size=p.size + 3, after=0)
    p.line(f"{w.number(2, 300)} Harbour Road, Hai Phong – Tel: {w.phone()}", "center", size=10, after=12)
    p.lines(w.english_date(), "", f"Mr. {w.one(['John Carter', 'Peter Lindqvist', 'Daniel Moore'])}",
            "Purchasing Manager", f"Re: Order No. {w.number(100, 9999)}/{w.year}", "", "Dear Sir,")
    for _ in range(p.many(3, 5)):
        p.line(w.prose(2, ENGLISH), "both")
    p.line("Yours faithfully,")
    p.signed(("FOR AND ON BEHALF OF THE COMPANY", "Sales Director", w.person()))


@kind
def hop_dong_song_ngu(p, w):
    p.title("HỢP ĐỒNG DỊCH VỤ / SERVICE CONTRACT", f"Số/No.: {w.number(1, 200)}/{w.year}")
    table = p.grid(p.many(4, 6), [1, 1], w.one(["none", "grid", "columns"]))
    for index, row in enumerate(table.rows):
        p.write(row.cells[0].paragraphs[0], f"**Điều {index + 1}.** {w.prose(2)}", "both")
        p.write(row.cells[1].paragraphs[0], f"**Article {index + 1}.** {w.prose(2, ENGLISH)}", "both")
    p.gap(6)
    p.signed(("BÊN A / PARTY A", "", w.person()), ("BÊN B / PARTY B", "", w.person()))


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
def quy_trinh(p, w):
    p.table([[
        w.firm().upper(), "QUY TRÌNH\n" + w.one(TASKS).upper(),
        f"Mã số: QT-{w.number(1, 40):02}\nLần ban hành: {w.number(1, 5)}\nNgày: {w.date()}"
    ]], [4, 6, 4], "grid", "ccl", head=0)
    p.line("1. MỤC ĐÍCH", bold=True)
    p.prose(w.prose(1))
    p.line("2. NỘI DUNG", bold=True)
    rows = [[
        str(i + 1),
        w.one(TASKS).capitalize(),
        w.one(["Văn thư", "Phòng Kế toán", "Trưởng bộ phận", "Giám đốc"]), f"{w.number(1, 5)} ngày",
        f"BM-{w.number(1, 30):02}"
    ] for i in range(p.many(6, 10))]
    p.table([["Bước", "Nội dung công việc", "Trách nhiệm", "Thời hạn", "Biểu mẫu"], *rows], [1.2, 6, 3, 2, 2],
            w.one(["grid", "rows"]), "cllcc", pad=2)
    p.signed(("NGƯỜI SOẠN", "", w.person()), ("NGƯỜI KIỂM TRA", "", w.person()), ("NGƯỜI PHÊ DUYỆT", "", w.person()))


@kind
def thong_bao_khung(p, w):
    table = p.grid(1, [1], "frame")
    p.place = table.cell(0, 0)
    p.line("THÔNG BÁO", "center", bold=True, size=w.number(26, 36), before=10)
    for _ in range(p.many(3, 5)):
        p.line(w.prose(1), "center", size=p.size + 2, left=0.3, after=8)
    p.line(f"Mọi thắc mắc xin liên hệ: {w.phone()}", "center", bold=True, size=p.size + 2)
    p.line(f"{w.one(PROVINCES)}, {w.long_date()}", "right", italic=True)
    p.signed(("BAN QUẢN LÝ", "", w.person()))
    p.place = p.document
    p.line("")


@kind
def phieu_lien_lac(p, w):
    p.sides([(f"TRƯỜNG TIỂU HỌC {w.one(STREETS).upper()}", {"bold": True}),
             (f"Lớp: {w.number(1, 5)}{w.one('ABCD')}", {})], [(f"NĂM HỌC {w.year} - {w.year + 1}", {"bold": True})])
    p.title("PHIẾU LIÊN LẠC", f"Học sinh: {w.person()}")
    rows = [[
        subject,
        str(w.number(5, 10)),
        str(w.number(5, 10)),
        w.one(["Hoàn thành tốt", "Hoàn thành", "Có tiến bộ, cần\nrèn chữ viết", "Chăm phát biểu"])
    ] for subject in
            ["Toán", "Tiếng Việt", "Khoa học", "Lịch sử và Địa lý", "Tiếng Anh", "Tin học", "Đạo đức", "Âm nhạc"]]
    p.table([["Môn học", "Học kỳ I", "Cả năm", "Nhận xét"], *rows], [4, 2, 2, 5],
            w.one(["grid", "rows", "dots between"]), "lccl")
    p.line("Ý kiến của gia đình:", bold=True)
    p.lines("\t", "\t")
    p.signed(("PHỤ HUYNH", SIGN, w.person()), ("GIÁO VIÊN CHỦ NHIỆM", SIGN, w.person()),
             ("HIỆU TRƯỞNG", "(Ký, đóng dấu)", w.person()))


@kind
def danh_sach(p, w):
    state(p, w, "DS-TH")
    p.title("DANH SÁCH", f"Người tham gia {w.one(TASKS)}")
    rows = [[str(i + 1), w.person(), w.date(),
             w.one(["Nam", "Nữ"]), w.one(PROVINCES), ""] for i in range(p.many(12, 20))]
    p.table([["STT", "Họ và tên", "Ngày sinh", "Giới tính", "Quê quán", "Ghi chú"], *rows], [1, 4.5, 2.4, 1.5, 3.6, 2],
            w.one(["grid", "grid", "dotted", "columns"]), "clccll")
    p.signed(("NGƯỜI LẬP", "", w.person()), ("TRƯỞNG BAN", "", w.person()))


@kind
def giay_gioi_thieu(p, w):
    p.state(w.firm(), f"Số: {w.number(1, 500)}/GGT", "", w.one(["Hòa An", "Kỳ Sơn"]), w.long_date())
    p.title("GIẤY GIỚI THIỆU", size=p.size + 5)
    p.lines(f"Kính gửi: {w.firm()}", f"Giới thiệu Ông (bà): {w.person()}",
            f"Chức vụ: {w.one(['Nhân viên', 'Phó phòng', 'Kỹ sư'])}", f"Được cử đến: {w.address()}",
            f"Về việc: {w.one(TASKS)}", left=0.5, after=6)
    p.prose("Đề nghị Quý cơ quan tạo điều kiện để Ông (bà) có tên ở trên hoàn thành nhiệm vụ.")
    p.line(f"Giấy này có giá trị đến hết ngày {w.date()}.", italic=True)
    p.signed((w.one(["GIÁM ĐỐC", "KT. GIÁM ĐỐC\nPHÓ GIÁM ĐỐC"]), "", w.person()))


@kind
def bang_diem(p, w):
    p.sides([(f"TRƯỜNG ĐẠI HỌC {w.one(PROVINCES).upper()}", {"bold": True}),
             ("PHÒNG ĐÀO TẠO", {})], [(f"Mã sinh viên: {w.number(10**7, 10**8)}", {"size": 10}),
                                      (f"Lớp: K{w.number(40, 66)}-CNTT", {"size": 10})])
    p.title("BẢNG ĐIỂM", f"Sinh viên: {w.person()} – Ngày sinh: {w.date()}")
    subjects = [
        "Giải tích 1", "Đại số tuyến tính", "Vật lý đại cương", "Nhập môn lập trình", "Cơ sở dữ liệu", "Mạng máy tính",
        "Kinh tế vi mô", "Pháp luật đại cương", "Tiếng Anh 2", "Xác suất thống kê", "Cấu trúc dữ liệu", "Hệ điều hành",
        "Giáo dục thể chất", "Triết học"
    ]
    rows = [[
        str(i + 1), subject,
        str(w.number(2, 4)), f"{w.number(4, 9)},{w.number(0, 9)}",
        w.one(["A", "B+", "B", "C+", "D"])
    ] for i, subject in enumerate(w.some(subjects, p.many(10, 14)))]
    p.table([["STT", "Học phần", "Số tín chỉ", "Điểm số", "Điểm chữ"], *rows], [1, 6, 2, 2, 2],
            w.one(["grid", "rows", "none"]), "clccc")
    p.line(
        f"Điểm trung bình tích lũy: {w.number(2, 3)},{w.number(10, 99)}     Xếp loại: {w.one(['Khá', 'Giỏi', 'Trung bình'])}"
    )
    p.signed(("TRƯỞNG PHÒNG ĐÀO TẠO", "(Ký tên, đóng dấu)", w.person()))
