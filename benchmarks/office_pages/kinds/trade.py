"""Papers of companies and banks: contracts, invoices, accounts."""
from kinds.known import SIGN, kind
from words import ENGLISH, GOODS, PROVINCES, TASKS, dotted, spelled


def goods(w, count):
    """Rows of number, name, unit, count, price, sum; and their total."""
    rows, total = [], 0
    for index, (name, unit) in enumerate(w.some(GOODS, count)):
        amount, price = w.number(1, 80), w.money(5, 2500)
        total += amount * price
        rows.append([str(index + 1), name, unit, str(amount), dotted(price), dotted(amount * price)])
    return rows, total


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
def giay_gioi_thieu(p, w):
    p.state(w.firm(), f"Số: {w.number(1, 500)}/GGT", "", w.one(["Hòa An", "Kỳ Sơn"]), w.long_date())
    p.title("GIẤY GIỚI THIỆU", size=p.size + 5)
    p.lines(f"Kính gửi: {w.firm()}", f"Giới thiệu Ông (bà): {w.person()}",
            f"Chức vụ: {w.one(['Nhân viên', 'Phó phòng', 'Kỹ sư'])}", f"Được cử đến: {w.address()}",
            f"Về việc: {w.one(TASKS)}", left=0.5, after=6)
    p.prose("Đề nghị Quý cơ quan tạo điều kiện để Ông (bà) có tên ở trên hoàn thành nhiệm vụ.")
    p.line(f"Giấy này có giá trị đến hết ngày {w.date()}.", italic=True)
    p.signed((w.one(["GIÁM ĐỐC", "KT. GIÁM ĐỐC\nPHÓ GIÁM ĐỐC"]), "", w.person()))
