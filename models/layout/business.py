"""Pages of companies: contracts, invoices and financial statements."""


def contract(p):
    p.furniture()
    y = p.top
    if p.rng.random() < 0.4:
        y = p.title(p.letterhead(y) if p.rng.random() < 0.6 else y, "HỢP ĐỒNG " + p.words(2, 5).upper())
        for party in "AB":
            y = (
                p.write(
                    "paragraph_title",
                    p.left,
                    p.right,
                    y,
                    "BÊN %s: %s" % (party, p.words(3, 6).upper()),
                    style="bold",
                    align="left",
                )
                + 0.1 * p.line
            )
            y = p.fields(p.left, p.right, y, p.bottom, p.rng.randint(3, 6))
    signed = p.rng.random() < 0.4
    end = p.bottom - (150 * p.pt if signed else 0)
    y = p.body(p.left, p.right, y, end, {"paragraph": 8, "heading": 4, "items": 2, "table": 0.5})
    if signed and y < p.bottom - 110 * p.pt:
        two_signers(p, y + 0.5 * p.line)


def two_signers(p, y):
    middle = (p.left + p.right) / 2
    p.signer(p.left, middle, y)
    p.signer(middle, p.right, y)


def frame(p):
    """A border round the page, plain or double, at times with a faint mark in the middle."""
    rng, pt = p.rng, p.pt
    colour = rng.choice([p.ink, (20, 60, 150), (160, 20, 20), (0, 100, 80), (90, 90, 90)])
    inset = rng.uniform(14, 26) * pt
    for n in range(rng.choice([1, 1, 2, 3])):
        edge = inset + n * rng.choice([2, 3]) * pt
        p.draw.rectangle(
            [edge, edge, p.width - edge, p.height - edge], None, colour, max(1, round(rng.uniform(0.5, 2) * pt))
        )
    if rng.random() < 0.4:
        r, pale = min(p.width, p.height) * rng.uniform(0.12, 0.25), tuple(int(255 - (255 - c) * 0.12) for c in colour)
        shape = [p.width / 2 - r, p.height / 2 - r, p.width / 2 + r, p.height / 2 + r]
        p.draw.ellipse(shape, None, pale, max(2, round(r * rng.uniform(0.1, 0.5))))


def serial(p, x0, x1, y):
    """The form's number and series in the upper right corner: one block."""
    lines = [
        "Mẫu số: 01GTKT0/00%d" % p.rng.randint(1, 9),
        "Ký hiệu: 1C%dTAA" % p.rng.randint(20, 26),
        "Số: %07d" % p.rng.randint(1, 10**6),
    ][p.rng.randint(0, 1) :]
    return p.write("text", x0, x1, y, lines, align=p.rng.choice(["left", "left", "right"]), scale=0.95, leading=1.25)


def invoice(p):
    rng, pt = p.rng, p.pt
    p.size = rng.choice([8, 9, 10, 11])
    p.electronic = rng.random() < 0.4
    if rng.random() < 0.35:
        frame(p)
    p.furniture(header=False)
    y, left, right, low = p.top, p.left, p.right, p.top
    if rng.random() < 0.6:
        size = rng.uniform(35, 65) * pt
        logo = p.picture("image", [left, y, left + size * rng.uniform(1, 1.8), y + size], "photo")
        left, low = logo[2] + 10 * pt, logo[3]
    if rng.random() < 0.4:
        size = rng.uniform(45, 70) * pt
        p.picture("image", [right - size, y, right, y + size], "code")
        right, low = right - size - 10 * pt, max(low, y + size)
    aside = right - 125 * pt
    if aside > left + 170 * pt and rng.random() < 0.3:
        low, right = max(low, serial(p, aside, right, y)), aside - 10 * pt
    y = max(p.issuer(left, right, y), low + 6 * pt)
    if rng.random() < 0.3:
        p.draw.line([p.left, y, p.right, y], p.ink, max(1, round(0.7 * pt)))
        y += 5 * pt
    y = p.title(
        y,
        rng.choice(["HÓA ĐƠN GIÁ TRỊ GIA TĂNG", "HÓA ĐƠN BÁN HÀNG", "PHIẾU XUẤT KHO", "PHIẾU THU", "PHIẾU NHẬP KHO"]),
        False,
    )
    if rng.random() < 0.6:
        y = (
            p.write(
                "text", p.left, p.right, y - 0.4 * p.line, "Ngày 12 tháng 5 năm 2024", style="italic", align="center"
            )
            + 0.3 * p.line
        )
    if rng.random() < 0.3:
        middle = (p.left + p.right) / 2
        y = max(p.fields(p.left, middle - 8 * pt, y, p.bottom), p.fields(middle + 8 * pt, p.right, y, p.bottom))
    else:
        y = p.fields(p.left, p.right, y, p.bottom)
    y = p.table(p.left, p.right, y, p.bottom - 130 * pt, title=False, rows=rng.randint(2, 14))
    if rng.random() < 0.7:
        y = p.fields(p.left, p.right, y, p.bottom, rng.randint(1, 3))
    if y < p.bottom - 100 * pt:
        signers(p, y, rng.choice([2, 2, 3, 4]))


def accounts(p):
    """A financial statement: company and form number, title, a long table of sums, three signers."""
    rng, pt = p.rng, p.pt
    p.size = rng.choice([8, 9, 10, 10, 11])
    p.furniture(header=False)
    y, middle = p.top, p.left + (p.right - p.left) * rng.uniform(0.5, 0.62)
    if rng.random() < 0.8:
        low = y
        if rng.random() < 0.75:
            lines = [
                "Mẫu số B %02d%s - DN" % (rng.randint(1, 9), rng.choice(["", "a"])),
                "(Ban hành theo Thông tư số 200/2014/TT-BTC",
                "Ngày 22/12/2014 của Bộ Tài chính)",
            ]
            lines = lines[: rng.choice([1, 3, 3])]
            low = p.write(
                "header",
                middle,
                p.right,
                y,
                lines,
                align=rng.choice(["center", "center", "right", "left"]),
                scale=0.9,
                leading=1.15,
                style=rng.choice(["", "bold", "italic"]),
            )
        y = max(p.issuer(p.left, middle - 8 * pt, y), low + 0.5 * p.line)
    if rng.random() < 0.8:
        name = rng.choice(
            [
                "BẢNG CÂN ĐỐI KẾ TOÁN",
                "BÁO CÁO KẾT QUẢ HOẠT ĐỘNG KINH DOANH",
                "BÁO CÁO LƯU CHUYỂN TIỀN TỆ",
                "BÁO CÁO TÌNH HÌNH TÀI CHÍNH",
                "BẢNG CÂN ĐỐI SỐ PHÁT SINH",
            ]
        )
        y = p.title(y, name, False) - 0.3 * p.line
        if rng.random() < 0.6:
            y = (
                p.write(
                    "text",
                    p.left,
                    p.right,
                    y,
                    "Tại ngày 31 tháng 12 năm 20%d" % rng.randint(10, 26),
                    align="center",
                    style=rng.choice(["", "italic", "bold"]),
                )
                + 0.2 * p.line
            )
    if rng.random() < 0.6:
        y = p.write(
            "text",
            p.left,
            p.right,
            y,
            "Đơn vị tính: " + rng.choice(["VND", "đồng", "triệu đồng"]),
            align="right",
            style="italic",
            scale=0.9,
        )
    signed = rng.random() < 0.5
    y = p.table(p.left, p.right, y, p.bottom - 120 * pt * signed, title=False, fill=rng.random() < 0.7, statement=True)
    if signed and y < p.bottom - 100 * pt:
        if rng.random() < 0.6:
            y = p.write(
                "text",
                middle,
                p.right,
                y,
                "Lập, ngày %d tháng 3 năm 2024" % rng.randint(1, 31),
                align="center",
                style="italic",
            )
        signers(p, y, 3)
    elif y < p.bottom - 6 * p.line:
        p.body(p.left, p.right, y, p.bottom, NOTES)


NOTES = {"paragraph": 5, "heading": 3, "statement": 3, "items": 1}


def notes(p):
    """Notes to a financial statement: numbered headings, short texts and small tables, mostly without lines."""
    rng = p.rng
    p.size = rng.choice([9, 10, 10, 11, 12])
    plain = rng.random() < 0.5
    p.furniture(header=None if plain else False)
    y = p.top
    if not plain:  # company and report on the left, the form's number on the right
        p.write("header", p.left, p.right, y, "Mẫu số B 09 - DN", align="right", leading=1.2)
        lines = [
            "CÔNG TY " + p.words(2, 5).upper(),
            rng.choice(["BẢN ", ""]) + "THUYẾT MINH BÁO CÁO TÀI CHÍNH (tiếp theo)",
        ]
        lines += ["Cho năm tài chính kết thúc ngày 31/12/2023"] * (rng.random() < 0.5)
        y = p.write(
            "header", p.left, p.right - 110 * p.pt, y, lines, align="left", leading=1.2, style=rng.choice(["", "bold"])
        )
        if rng.random() < 0.7:
            p.draw.line([p.left, y + 2 * p.pt, p.right, y + 2 * p.pt], p.ink, max(1, round(0.7 * p.pt)))
        y += 0.8 * p.line
    p.body(p.left, p.right, y, p.bottom, NOTES)


def signers(p, y, people):
    width = (p.right - p.left) / people
    for n in range(people):
        p.signer(p.left + n * width, p.left + (n + 1) * width, y, p.rng.random() < 0.3)
