"""What offices meet now and then: posters, till receipts, formulas, screens, menus, newspapers, indexes."""
from kinds.known import rare_kind
from words import DEPARTMENTS, GOODS, PROVINCES, STREETS, TASKS, dotted

DISHES = [
    "Phở bò tái", "Bún chả que tre", "Cơm tấm sườn nướng", "Gỏi cuốn tôm thịt", "Bánh xèo miền Tây", "Canh chua cá lóc",
    "Cá kho tộ", "Rau muống xào tỏi", "Đậu hũ sốt cà", "Lẩu gà lá é", "Nem lụi nướng sả", "Mì xào hải sản",
    "Sườn xào chua ngọt", "Chả giò tôm cua"
]
DRINKS = ["Cà phê sữa đá", "Trà sen vàng", "Nước chanh muối", "Sinh tố bơ", "Nước dừa tươi", "Trà đào cam sả", "Rau má"]
TERMS = [
    "Bảo hiểm xã hội", "Biên lai", "Chứng từ gốc", "Công nợ", "Doanh thu", "Dự phòng", "Giá vốn", "Hàng tồn kho",
    "Hóa đơn", "Hợp đồng lao động", "Kiểm kê", "Khấu hao", "Lãi suất", "Lợi nhuận", "Ngân sách", "Nguyên giá",
    "Nhập khẩu", "Phụ cấp", "Quỹ tiền mặt", "Sổ cái", "Tạm ứng", "Tài khoản", "Thanh lý", "Thuế suất", "Tỷ giá",
    "Ủy nhiệm chi", "Vay ngắn hạn", "Vốn điều lệ", "Vật tư", "Xuất kho", "Chiết khấu", "Báo cáo tài chính"
]


@rare_kind
def ap_phich(p, w):
    if w.number(0, 1):
        p.ground, p.ink = w.one([((20, 60, 110), (255, 255, 255)), ((250, 215, 70), (150, 20, 20)),
                                 ((150, 25, 30), (255, 235, 150))])
    p.line(w.one(["HỘI CHỢ XUÂN", "NGÀY HỘI VIỆC LÀM", "GIẢI CHẠY BỘ", "ĐÊM NHẠC GÂY QUỸ"]), "center", bold=True,
           size=w.number(46, 60), after=4)
    p.line(w.one(PROVINCES).upper() + f" {w.year}", "center", bold=True, size=w.number(30, 44), after=10)
    p.line(f"Chủ đề: {w.one(TASKS)}", "center", italic=True, size=20, after=16)
    p.picture(p.width, w.number(5, 8))
    p.line(f"{w.number(7, 19)} giờ {w.one(['00', '30'])}, {w.long_date()}", "center", bold=True, size=24, before=14)
    p.line(w.address(), "center", size=16, after=12)
    for _ in range(3):
        p.line(f"• {w.one(['Vào cửa tự do', 'Quà tặng cho 100 người đầu tiên', 'Gian hàng của 40 đơn vị'])}", "center",
               size=15)
    p.line(f"Đăng ký: {w.phone()} – {w.one(DEPARTMENTS)}", "center", size=12, before=14)


@rare_kind
def bien_lai_quay(p, w):
    """Of a till: a narrow strip in letters of one width."""
    goods = w.some(GOODS, w.number(4, 9))
    p.sheet(8, 11 + len(goods) * 0.9, 0.5)
    p.face(w.one(["Cousine", "Cousine", "Noto Sans Mono"]), 8 if w.number(0, 1) else 8.5)
    p.line(w.one(["SIÊU THỊ", "CỬA HÀNG", "NHÀ SÁCH"]) + " " + w.one(["SAO MAI", "HẢI ÂU", "AN KHANG"]), "center",
           bold=True, size=12)
    p.lines(f"{w.number(2, 480)} {w.one(STREETS)}", f"ĐT: {w.phone()}")
    p.line("HÓA ĐƠN BÁN LẺ", "center", bold=True, before=4)
    p.lines(f"Ngày: {w.date()} {w.number(8, 21):02}:{w.number(0, 59):02}",
            f"Số HĐ: {w.number(10**5, 10**6)}  Quầy: {w.number(1, 12):02}", "-" * 36)
    total, room = 0, 36
    for name, _ in goods:
        count, price = w.number(1, 5), w.money(5, 400)
        total += count * price
        left, right = f"  {count} x {dotted(price)}", dotted(count * price)
        p.lines(name[:room], left + " " * (room - len(left) - len(right)) + right)
    paid = (total // 500_000 + 1) * 500_000
    p.line("-" * room)
    for name, amount in ("TỔNG CỘNG", total), ("Tiền khách đưa", paid), ("Tiền thừa", paid - total):
        p.line(name + dotted(amount).rjust(room - len(name)), bold=name.isupper())
    p.line("=" * room)
    p.line("Cảm ơn quý khách!", "center")
    p.line("Hàng mua rồi được đổi trong 7 ngày", "center", size=7.5)


@rare_kind
def sach_toan(p, w):
    p.line(f"Chương {w.one(['II', 'III', 'IV'])}. PHƯƠNG TRÌNH VÀ HỆ PHƯƠNG TRÌNH", "right", italic=True, size=10, after=10)
    p.line(f"§{w.number(2, 9)}. Phương trình bậc hai", bold=True, size=p.size + 3, after=4)
    p.line(f"Cho phương trình ax² + bx + c = 0 (a ≠ 0) và biệt thức Δ = b² − 4ac. Nếu Δ > 0 thì phương trình có hai "
           "nghiệm phân biệt:", "both", indent=0.8)
    p.formula("x=" "{−b±{√{b^2}−4ac}//2a}")
    p.line("Nếu Δ = 0 thì phương trình có nghiệm kép, nếu Δ < 0 thì phương trình vô nghiệm.", "both", indent=0.8)
    p.line("**Định lý.** Nếu x₁ và x₂ là hai nghiệm thì tổng và tích của chúng là:", "both")
    p.formula("{x_1}+{x_2}={−b//a},   {x_1}{x_2}={c//a}")
    for number in range(1, p.many(2, 4) + 1):
        a, b, c = w.number(2, 9), w.number(2, 12), w.number(1, 9)
        p.line(f"**Ví dụ {number}.** Giải phương trình {a}x² + {a + b + c}x + {b} = 0.", before=4)
        p.line(f"Lời giải. Ta có Δ = {a + b + c}² − 4 · {a} · {b} = {(a + b + c)**2 - 4 * a * b}.", italic=False)
        p.formula(w.one([f"S={{{a}//{b}}}+{{{c}//{a + b}}}", f"{{√{{x^2}}+{b}}}≤{{{a}x+{c}//{b}}}",
                         f"f(x)={{{a}x−{b}//{{x^2}}+{c}}}"]))
    p.line("BÀI TẬP", bold=True, before=8)
    for number in range(1, p.many(4, 7) + 1):
        a, b = w.number(2, 30), w.number(2, 30)
        p.line(w.one([
            f"{number}. Tìm x, biết {a}x − {b} > 0.", f"{number}. Chứng minh rằng a² + b² ≥ 2ab với mọi a, b.",
            f"{number}. Tính diện tích tam giác có cạnh đáy {a} cm và chiều cao {b} cm.",
            f"{number}. Một xe đi {a * 10} km với vận tốc {b + 20} km/h. Hỏi xe đi hết bao lâu?"
        ]), left=0.5)


@rare_kind
def ket_xuat_may(p, w):
    """What a program prints: letters of one width, indents that mean something, some of them light on dark."""
    if w.number(0, 1):
        p.ground, p.ink = w.one([((25, 28, 36), (225, 225, 225)), ((0, 0, 0), (90, 230, 120))])
    p.face(w.one(["Cousine", "Cousine", "Noto Sans Mono"]), w.one([9, 9.5, 10]), 1.1)
    jobs = ["sao_luu", "dong_bo", "kiem_tra", "gui_thu", "nhap_du_lieu", "bao_cao_ngay"]
    p.lines(f"$ chay-lich --ngay {w.year}-{w.number(1, 12):02}-{w.number(1, 28):02} --chi-tiet", "")
    for number in range(p.many(3, 5)):
        job = w.one(jobs)
        p.line(f"[{w.number(0, 23):02}:{w.number(0, 59):02}:{w.number(0, 59):02}] {job}: bắt đầu")
        for step in range(w.number(2, 5)):
            p.line(f"    bước {step + 1}: " + w.one([
                f"đọc {w.number(10, 9000)} dòng từ /du-lieu/{job}/{w.number(1, 99):02}.csv",
                f"ghi {w.number(1, 900)} tệp, {w.number(2, 900)} MB", "bỏ qua, không có thay đổi",
                f"CẢNH BÁO: còn {w.number(2, 9)}% dung lượng"]))
            if w.number(0, 3) == 0:
                p.line(f"        lỗi {w.number(100, 599)}: không kết nối được máy chủ {w.number(10, 99)}.0.0.{w.number(1, 99)}")
        p.line(f"    xong sau {w.number(1, 90)},{w.number(0, 9)} giây")
    p.lines("", f"{'Tên':<16}{'Lần chạy':>10}{'Lỗi':>8}{'Giây':>10}")
    for job in jobs[:w.number(3, 6)]:
        p.line(f"{job:<16}{w.number(1, 99):>10}{w.number(0, 9):>8}{w.number(1, 900):>10}")


@rare_kind
def thuc_don(p, w):
    if w.number(0, 3):
        p.ground, p.ink = w.one([((45, 30, 25), (250, 240, 215)), ((20, 45, 40), (255, 255, 255)),
                                 ((35, 35, 40), (240, 200, 110))])
    p.line(w.one(["QUÁN BẾN XƯA", "NHÀ HÀNG SEN HỒNG", "BẾP QUÊ"]), "center", bold=True, size=30, after=2)
    p.line("THỰC ĐƠN", "center", size=18, after=14)
    parts = [("MÓN CHÍNH", DISHES, p.many(7, 12)), ("THỨC UỐNG", DRINKS, p.many(4, 7))]
    for name, things, count in parts:
        p.line(name, "center", bold=True, size=16, before=10, after=6)
        rows = [[thing, f"{w.number(3, 35) * 5}.000"] for thing in w.some(things, count)]
        if w.number(0, 1):
            p.table(rows, [8, 2], "none", "lr", size=13, head=0, pad=2)
        else:
            for thing, price in rows:
                p.line(f"{thing} – {price}đ", "center", size=13, after=4)
    p.line(f"Đặt bàn: {w.phone()}", "center", size=11, before=12)


@rare_kind
def bao_nhieu_cot(p, w):
    p.line(w.one(["TIN SÁNG", "NHỊP SỐNG MỚI", "THỜI BÁO ĐỒNG BẰNG"]), "center", bold=True, size=34, after=0)
    p.line(f"Số {w.number(100, 9000)} – {w.long_date()} – Giá {w.number(5, 9)}.000 đồng", "center", size=9, after=8)
    p.line(w.one(TASKS).capitalize() + f" tại {w.one(PROVINCES)}", "left", bold=True, size=22, after=6)
    count = w.number(3, 4)
    p.columns(count)
    whole, p.width = p.width, (p.width - 0.85 * (count - 1)) / count
    for index in range(p.many(3, 5)):
        if index:
            p.line(w.one(TASKS).capitalize(), bold=True, size=13, before=5, after=2)
        for _ in range(w.number(1, 3)):
            p.line(w.prose(w.number(1, 2)), "both", indent=0.4, size=9.5, after=2)
        if w.number(0, 2) == 0:
            p.picture(p.width, 3)
        p.line(w.person().upper(), "right", bold=True, size=8.5)
    p.width = whole


@rare_kind
def ho_so_cot_ben(p, w):
    """A CV with a column at its side, often a dark one."""
    p.sheet(21, 29.7, 1)
    dark = w.one(["1F3A5F", "2E4A3F", "3B3B45", None])
    share = w.number(30, 38)
    table = p.grid(1, [share, 100 - share], "none")
    side, main = table.rows[0].cells
    if dark:
        p.fill(side, dark)
    light = {"color": "FFFFFF"} if dark else {}
    name = w.person()
    p.place = side
    p.line(name.upper(), "center", bold=True, size=16, before=14, after=10, **light)
    for title, lines in [("LIÊN HỆ", [w.phone(), f"{w.one(['lan', 'hung', 'minh'])}{w.number(70, 99)}@thu.vn", w.one(PROVINCES)]),
                         ("KỸ NĂNG", w.some(["Soạn thảo văn bản", "Bảng tính", "Lập kế hoạch", "Giao tiếp", "Quản lý kho"], 4)),
                         ("NGÔN NGỮ", ["Tiếng Việt", f"Tiếng Anh: {w.one(['B1', 'B2', 'C1'])}"]),
                         ("SỞ THÍCH", w.some(["Đọc sách", "Bơi lội", "Chụp ảnh", "Nấu ăn"], 2))]:
        p.line(title, bold=True, size=12, before=12, after=3, **light)
        p.lines(*lines, size=10.5, after=2, **light)
    p.place = main
    p.line(w.one(["KẾ TOÁN TỔNG HỢP", "KỸ SƯ XÂY DỰNG", "NHÂN VIÊN KINH DOANH"]), bold=True, size=18, left=0.4, after=8)
    p.line(w.prose(1), "both", left=0.4, after=8)
    p.line("KINH NGHIỆM", bold=True, size=13, left=0.4, after=4)
    year = w.year
    for _ in range(p.many(3, 4)):
        p.line(f"{year - 2} – {year}: {w.firm()}", bold=True, left=0.4, after=2)
        p.line(w.prose(1), "both", left=0.4, after=6)
        year -= 2
    p.line("HỌC VẤN", bold=True, size=13, left=0.4, before=6, after=4)
    p.line(f"{year - 4} – {year}: Trường Đại học {w.one(PROVINCES)}", left=0.4)
    p.place = p.document
    p.line("", size=2)


@rare_kind
def bang_tra_cuu(p, w):
    p.line("BẢNG TRA CỨU", "center", bold=True, size=18, after=10)
    p.columns(w.number(2, 3))
    letter = ""
    terms = [f"{term}{more}" for term in TERMS for more in w.some(["", " dài hạn", ", ghi sổ", ", quy định chung"], 3)]
    for term in sorted(w.some(terms, p.many(60, 90))):
        if term[0] != letter:
            letter = term[0]
            p.line(letter, bold=True, size=12, before=6, after=2)
        pages = ", ".join(str(page) for page in sorted(w.number(3, 480) for _ in range(w.number(1, 3))))
        p.line(f"{term}, {pages}", size=9.5, after=0)


@rare_kind
def hop_dong_mau(p, w):
    """A blank contract: dots or lines to write on amid the sentences."""
    sign = w.one("..…_")
    dots = lambda low, high: sign * w.number(low, high)
    p.title(f"GIẤY {w.one(['VAY TIỀN', 'BÁN XE', 'ỦY QUYỀN', 'CHO THUÊ NHÀ'])}")
    p.line(f"Hôm nay, ngày {dots(4, 8)} tháng {dots(4, 8)} năm 20{dots(3, 5)}, tại {dots(30, 50)}")
    for side in ("A", "B"):
        p.line(f"BÊN {side}:", bold=True, before=4)
        p.lines(f"Ông (bà): {dots(25, 40)} Sinh năm: {dots(8, 14)}",
                f"CCCD số: {dots(16, 26)} cấp ngày {dots(3, 5)}/{dots(3, 5)}/{dots(4, 7)} tại {dots(10, 18)}",
                f"Địa chỉ: {dots(40, 60)}")
    for number in range(1, p.many(3, 5) + 1):
        p.line(f"**Điều {number}.** " + w.one([
            f"Số tiền là {dots(16, 26)} đồng (bằng chữ: {dots(20, 40)}).",
            f"Thời hạn {dots(4, 8)} tháng, kể từ ngày {dots(4, 8)} đến ngày {dots(4, 8)}.",
            f"Lãi suất {dots(4, 7)} %/tháng, trả vào ngày {dots(3, 6)} hằng tháng.", w.prose(1)]), "both", before=3)
    p.lines("Ý kiến khác:", "\t", "\t", after=4)
    p.signed(("BÊN A", "(Ký, ghi rõ họ tên)", w.person()), ("BÊN B", "(Ký, ghi rõ họ tên)", w.person()))


@rare_kind
def bai_thi_tu_luan(p, w):
    """An exam with room for the answers."""
    p.sides([(f"TRƯỜNG THCS {w.one(STREETS).upper()}", {"bold": True}), (f"Lớp: {w.number(6, 9)}.....", {})],
            [(f"BÀI KIỂM TRA {w.one([15, 45, 60])} PHÚT", {"bold": True}), ("Họ tên: ..............................", {})])
    p.table([["Điểm", "Lời phê của giáo viên"], ["", ""]], [2, 8], "grid", "cl", pad=6)
    for number in range(1, p.many(3, 5) + 1):
        p.line(f"**Câu {number}** ({w.one(['1', '1,5', '2', '2,5'])} điểm). " + w.one([
            f"Vì sao cần {w.one(TASKS)}? Nêu {w.number(2, 4)} ví dụ ở địa phương em.",
            f"Một cửa hàng bán {w.number(20, 90)} kg gạo, mỗi kg giá {w.number(12, 30)}.000 đồng. Tính số tiền thu được.",
            f"Điền vào chỗ trống: {w.one(PROVINCES)} nằm ở miền ........ và giáp với tỉnh ..............."]), "both", before=4)
        p.lines(*["\t"] * w.number(2, 5), after=3)
    p.line("--- Hết ---", "center", italic=True)


@rare_kind
def giay_nop_tien(p, w):
    """Two copies of a slip on one sheet, each in a frame of its own."""
    name, account, amount = w.person(), w.number(10**11, 10**12), w.money(500, 90000)
    for copy in ("Liên 1: Ngân hàng giữ", "Liên 2: Khách hàng giữ"):
        cell = p.grid(1, [1], "frame").rows[0].cells[0]
        p.place = cell
        p.line("GIẤY NỘP TIỀN", "center", bold=True, size=14)
        p.lines(copy, align="right", italic=True, size=9)
        p.lines(f"Người nộp: {name}", f"Số tài khoản: {account}", f"Nội dung: {w.one(TASKS)}")
        p.table([["Loại tiền", "Số tờ", "Thành tiền"], ["500.000", str(amount // 500_000), dotted(amount // 500_000 * 500_000)],
                 ["Tiền lẻ", "", dotted(amount % 500_000)], ["Tổng cộng", "", dotted(amount)]], [3, 2, 3], "grid", "lcr")
        p.line("Khách hàng                    Thủ quỹ                    Giao dịch viên", "center", bold=True, after=36)
        p.place = p.document
        p.gap(16)


@rare_kind
def thong_so(p, w):
    """A data sheet in two languages with slashes between them."""
    p.face("Arimo", 10)
    p.line("BẢNG THÔNG SỐ KỸ THUẬT / TECHNICAL DATA SHEET", "center", bold=True, size=14, after=8)
    p.lines(f"**Sản phẩm / Product:** {w.one(GOODS)[0]}", f"**Trang / Page:** {w.number(1, 4)} / {w.number(5, 12)}")
    both = [("Khối lượng / Weight", "kg"), ("Công suất / Power", "W"), ("Điện áp / Voltage", "V"),
            ("Nhiệt độ làm việc / Operating temperature", "°C"), ("Độ ồn / Noise level", "dB"), ("Độ ẩm / Humidity", "%"),
            ("Chiều cao / Height", "mm"), ("Lưu lượng / Flow rate", "m³/h"), ("Áp suất / Pressure", "kPa"),
            ("Tần số / Frequency", "Hz"), ("Dòng điện / Current", "A"), ("Tốc độ / Speed", "vòng/phút")]
    rows = [[name, unit, f"{w.number(1, 900)},{w.number(0, 9)}", f"± {w.number(1, 9)}"]
            for name, unit in w.some(both, p.many(8, 12))]
    p.table([["Thông số / Parameter", "Đơn vị / Unit", "Giá trị / Value", "Sai số / Tolerance"], *rows], [5, 2, 2, 2],
            w.one(["grid", "rows"]), "lcrc")
    for title in "Bảo quản / Storage", "Vận chuyển / Transport", "An toàn / Safety":
        p.line(title, bold=True, before=6)
        p.line(w.prose(1), "both")


@rare_kind
def bang_gia_co_hinh(p, w):
    p.line("BẢNG GIÁ SẢN PHẨM", "center", bold=True, size=20, after=8)
    goods = w.some(GOODS, p.many(5, 7))
    p.table([["STT", "Hình ảnh", "Tên hàng", "Giá (đồng)"],
             *([str(i + 1), "", f"{name}\nBảo hành {w.number(3, 36)} tháng", dotted(w.money(20, 9000))]
               for i, (name, _) in enumerate(goods))], [1, 3, 5, 2.4], "grid", "cclr")
    for row in p.document.tables[-1].rows[1:]:
        p.place = row.cells[1]
        p.picture(2.8, 1.9)
    p.place = p.document
    p.line(f"Giá chưa gồm thuế, áp dụng từ ngày {w.date()}.", italic=True)


@rare_kind
def hoa_don_dien(p, w):
    """A bill with white headings on coloured ground, a chart and a code to scan."""
    p.face("Arimo", 10.5)
    color = w.one(["1B5E9B", "C0392B", "1E7B4A"])

    def heading(text):
        cell = p.grid(1, [1], "none").rows[0].cells[0]
        p.fill(cell, color)
        p.write(cell.paragraphs[0], text, bold=True, size=12, before=2, after=2, color="FFFFFF")

    p.line(w.one(["HÓA ĐƠN TIỀN ĐIỆN", "THÔNG BÁO TIỀN NƯỚC"]), "center", bold=True, size=18, after=6)
    heading("THÔNG TIN KHÁCH HÀNG")
    p.lines(f"Khách hàng: {w.person()}", f"Địa chỉ: {w.address()}", f"Mã khách hàng: PB{w.number(10**9, 10**10)}")
    heading("CHI TIẾT TIÊU THỤ")
    rows, total = [], 0
    for step in range(1, w.number(4, 6)):
        used, price = w.number(20, 100), w.number(1800, 3200)
        total += used * price
        rows.append([f"Bậc {step}", str(used), dotted(price), dotted(used * price)])
    p.table([["Bậc thang", "Sản lượng", "Đơn giá", "Thành tiền"], *rows, ["Tổng cộng", "", "", dotted(total)]], [3, 2, 2, 3],
            w.one(["grid", "rows"]), "lrrr")
    heading("THANH TOÁN")
    p.line(f"Hạn thanh toán: {w.date()}. Quá hạn sẽ ngừng cung cấp.", after=6)
    p.code(3, 3)
    p.line("Quét mã để thanh toán", size=9)


@rare_kind
def nhan_buu_kien(p, w):
    p.sheet(w.one([10.5, 14.8]), 15, 0.6)
    p.face("Arimo", 10)
    p.line(w.one(["GIAO NHANH", "CHUYỂN PHÁT SAO MAI"]), "center", bold=True, size=16)
    p.code(p.width * 0.8, 1.6)
    p.line(f"VN{w.number(10**8, 10**9)}", "center", bold=True, size=13, after=4)
    person = lambda: f"{w.person()}\n{w.number(2, 480)} {w.one(STREETS)}\n{w.one(PROVINCES)}\n{w.phone()}"
    p.table([["Người gửi", "Người nhận"], [person(), person()]], [1, 1])
    p.line(f"Thu hộ: {dotted(w.money(50, 3000))} đ", "center", bold=True, size=20, after=4)
    p.line(f"{w.one(GOODS)[0]} – {w.number(1, 30)},{w.number(0, 9)} kg", "center")


@rare_kind
def danh_may(p, w):
    """A letter from a typewriter."""
    p.face("Cousine", 11, 1.3)
    p.line(f"{w.one(PROVINCES)}, {w.long_date()}", "right", after=14)
    p.lines(f"Kính gửi : {w.one(DEPARTMENTS)}", f"Trích yếu : V/v {w.one(TASKS)}", after=6)
    for _ in range(p.many(4, 7)):
        p.line(w.prose(w.number(1, 2)), "left", indent=1.2, after=6)
    p.line("Trân trọng kính chào.", indent=1.2, after=16)
    p.line(w.person(), "right", before=40)


@rare_kind
def phieu_danh_dau(p, w):
    """Boxes, some of them ticked."""
    tick = lambda: w.one("☐☐☒")
    p.title(f"PHIẾU {w.one(['KHẢO SÁT', 'ĐĂNG KÝ DỊCH VỤ', 'ĐÁNH GIÁ'])}")
    p.lines(f"Họ và tên: {w.person()}", f"Giới tính: {tick()} Nam   {tick()} Nữ   {tick()} Khác")
    for number in range(1, p.many(4, 6) + 1):
        p.line(f"{number}. Ông (bà) thấy việc {w.one(TASKS)} thế nào?", bold=True, before=4)
        p.lines(*(f"{tick()} {answer}" for answer in ("Rất tốt", "Đạt yêu cầu", "Cần cải thiện")), left=1, after=0)
    p.table([["Nội dung", "Tốt", "Khá", "Kém"], *([task.capitalize(), tick(), tick(), tick()] for task in w.some(TASKS, 4))],
            [6, 1, 1, 1], "grid", "lccc")


@rare_kind
def man_hinh(p, w):
    """A window of a program: small letters, buttons, a list whose head and one of whose rows are coloured."""
    p.sheet(24, 15, 0.5)
    p.face(w.one(["Arimo", "DejaVu Sans", "Arimo"]), w.one([8, 9]))
    if w.number(0, 2) == 0:
        p.ground, p.ink = (32, 34, 40), (235, 235, 235)
    p.line(f"Quản lý kho – {w.firm()}", bold=True)
    p.line("Tệp    Sửa    Xem    Báo cáo    Trợ giúp", after=4)
    rows = [[f"KH{w.number(1000, 9999)}", name, str(w.number(1, 900)), unit, w.date()]
            for name, unit in w.some(GOODS, w.number(9, 14))]
    p.table([["Mã", "Tên hàng", "Tồn", "Đơn vị", "Ngày nhập"], *rows], [1.5, 5, 1, 1.2, 2], w.one(["grid", "rows", "none"]),
            "llrlc", size=p.size)
    p.sides(*([(text, {"bold": True})] for text in ("Thêm", "Xóa", "Lưu lại", "Đóng")))
    p.line(f"{len(rows)} dòng | Người dùng: {w.person()} | Đã lưu lúc {w.number(7, 18)}:{w.number(10, 59)}", size=p.size - 0.5)


@rare_kind
def trang_doi(p, w):
    """An open book: two pages side by side, one with a table."""
    p.sheet(29.7, 21, 1.5)
    left, right = p.grid(1, [1, 1], "none").rows[0].cells
    whole, p.width = p.width, p.width / 2 - 1
    page = w.number(4, 200) * 2
    for place, number in (left, page), (right, page + 1):
        p.place = place
        p.line(w.one(TASKS).capitalize(), bold=True, size=14, left=0.4, after=4)
        for _ in range(p.many(2, 3)):
            p.line(w.prose(2), "both", indent=0.8, left=0.4, size=10.5, after=3)
        if place is right:
            p.table([["Tỉnh", "Số hộ", "Tỷ lệ %"], *([name, dotted(w.number(900, 90000)), f"{w.number(1, 99)},{w.number(0, 9)}"]
                                                 for name in w.some(PROVINCES, 5))], [3, 2, 2], "grid", "lrr")
        p.line(str(number), "center", size=9, before=6)
    p.place, p.width = p.document, whole
    p.line("", size=2)


@rare_kind
def bai_hoa(p, w):
    """Chemistry: lowered figures and the signs of ions."""
    p.line(f"Bài {w.number(2, 40)}. {w.one(['AXIT VÀ BAZƠ', 'DUNG DỊCH ĐIỆN LI', 'NƯỚC CỨNG'])}", bold=True, size=p.size + 2, after=6)
    salts = ["H₂SO₄", "Ca(OH)₂", "NaHCO₃", "Al₂(SO₄)₃", "CuSO₄.5H₂O", "KMnO₄", "Fe₂O₃", "C₂H₅OH", "CaCO₃", "NH₄Cl"]
    ions = ["NH₄⁺", "SO₄²⁻", "Ca²⁺", "HCO₃⁻", "NO₃⁻", "Na⁺", "Cl⁻", "PO₄³⁻"]
    for number in range(1, p.many(6, 9) + 1):
        amount = f"{w.number(1, 9)},{w.number(0, 9)}{w.number(0, 9)}"
        p.line(f"{number}. " + w.one([
            f"Hòa tan {amount} gam {w.one(salts)} vào {w.number(1, 9) * 50} ml nước, tính nồng độ mol/l.",
            f"Trong nước có các ion {', '.join(w.some(ions, 4))} với hàm lượng {amount} mg/l.",
            f"Khí CO₂ làm đục nước vôi trong: CO₂ + Ca(OH)₂ → CaCO₃ + H₂O.",
            f"Viết phương trình của {w.one(salts)} với dung dịch HCl {w.number(2, 36)}%, biết pH = {w.number(1, 13)}."]), "both")
    p.table([["Chỉ tiêu", "Đơn vị", "Kết quả"], *([ion, "mg/l", f"{w.number(0, 90)},{w.number(0, 9)}"] for ion in w.some(ions, 5))],
            [3, 2, 2], "grid", "lcr")
