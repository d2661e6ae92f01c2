"""What drawn tables say: texts, heads and spans on a grid."""
from shared.drawing import WORDS

DECISIONS = 9  # weight of tables whose cells hold whole paragraphs; the other kinds have 20 together

UNITS = "cái chiếc kg bộ hộp m2 m3 tấn lít giờ ngày gói cuộn chai lần suất người thùng".split()
HEADS = {
    "number": ["STT", "TT", "Số TT", "No."],
    "code": ["Mã số", "Mã hàng", "Ký hiệu", "Số hiệu", "Mã"],
    "name": ["Tên hàng hóa, dịch vụ", "Nội dung", "Chỉ tiêu", "Tên sản phẩm", "Diễn giải", "Họ và tên", "Hạng mục"],
    "unit": ["ĐVT", "Đơn vị tính", "Đơn vị"],
    "count": ["Số lượng", "SL", "Khối lượng"],
    "money": [
        "Đơn giá",
        "Thành tiền",
        "Số cuối năm",
        "Số đầu năm",
        "Giá trị",
        "Năm nay",
        "Năm trước",
        "Tổng cộng",
        "Lũy kế",
    ],
    "share": ["Tỷ lệ (%)", "Thuế suất", "%", "Tỷ trọng"],
    "date": ["Ngày", "Ngày tháng", "Thời hạn"],
    "time": ["Thời gian", "Giờ"],
    "note": ["Ghi chú", "Thuyết minh", "Ký nhận"],
    "short": ["Loại", "Phòng", "Lớp", "Nhóm"],
    "mark": ["Đạt", "Có", "Không"],
    "prose": [
        "Tên thủ tục hành chính",
        "Thời hạn giải quyết",
        "Địa điểm thực hiện",
        "Căn cứ pháp lý",
        "Nội dung sửa đổi, bổ sung",
        "Cách thức thực hiện",
        "Phí, lệ phí (nếu có)",
        "Cơ quan thực hiện",
        "Nhiệm vụ",
        "Trách nhiệm",
        "Kết quả",
    ],
}
WEIGHTS = dict(
    number=1.8,
    code=3.2,
    name=11,
    unit=2.8,
    count=3,
    money=5,
    share=3,
    date=4.5,
    time=4,
    note=4,
    short=5,
    mark=2.5,
    prose=10,
)
ALIGN = dict(
    number="center",
    code="center",
    name="left",
    unit="center",
    count="right",
    money="right",
    share="right",
    date="center",
    time="center",
    note="left",
    short="center",
    mark="center",
    prose="left",
)
TEMPLATES = {
    "invoice": [
        "number name unit count money money",
        "number name unit count money share money",
        "number code name unit count money money",
        "number name unit count money money share money money",
        "name count money money",
        "number name count money",
    ],
    "statement": [
        "name code note money money",
        "name code money money",
        "code name money money money money",
        "name money money",
        "name note money money money",
        "name money money money money money",
    ],
    "prices": [
        "number name unit money",
        "number name unit money note",
        "code name money",
        "number name short unit money money",
        "name money",
        "number short name money money",
    ],
    "timetable": [
        "time short short short short short",
        "short time short short short short short short",
        "short number short short short short short",
        "date time name short",
        "time name short",
    ],
    "people": [
        "number name date short note",
        "number name short short money note",
        "number code name date count count count",
        "number name date date share note",
        "number name mark mark mark note",
    ],
    "form": ["short name", "short short short short", "name name", "short name short name", "name short"],
    "decision": [
        "number name prose prose prose prose",
        "number code prose prose prose short prose",
        "name prose prose prose",
        "number prose short prose note prose mark mark mark",
        "number code name prose prose note prose short",
        "number prose prose note",
        "number name prose prose prose note prose",
        "prose prose short prose money prose",
    ],
}


def value(rng, kind, long=0.25):
    if kind == "money":
        if rng.random() < 0.08:
            return rng.choice(["-", "0", "–"])
        number = rng.randint(1, 10 ** rng.randint(3, 11))
        text = format(number, ",").replace(",", rng.choice([".", ".", ".", ","]))
        return "(%s)" % text if rng.random() < 0.08 else text
    if kind == "count":
        return rng.choice(
            [str(rng.randint(1, 500)), "%d,%d" % (rng.randint(0, 99), rng.randint(0, 99)), str(rng.randint(1, 20))]
        )
    if kind == "share":
        return rng.choice(["%d%%" % rng.choice([5, 8, 10]), "%d,%d" % (rng.randint(0, 99), rng.randint(0, 9))])
    if kind == "code":
        return rng.choice(
            [
                str(rng.randint(100, 440)),
                "%s%03d" % (rng.choice(["HH", "SP", "VT", "A", "TK"]), rng.randint(1, 999)),
                str(rng.randint(1, 99)),
                "%d.%d" % (rng.randint(1, 9), rng.randint(1, 9)),
            ]
        )
    if kind == "unit":
        return rng.choice(UNITS)
    if kind == "date":
        return "%02d/%02d/%d" % (rng.randint(1, 28), rng.randint(1, 12), rng.randint(2005, 2026))
    if kind == "time":
        return (
            "%dh%02d" % (rng.randint(7, 17), rng.choice([0, 15, 30, 45]))
            if rng.random() < 0.5
            else "%02d:%02d - %02d:%02d"
            % (rng.randint(7, 11), rng.choice([0, 30]), rng.randint(12, 17), rng.choice([0, 45]))
        )
    if kind == "mark":
        return rng.choice(["x", "X", "", "", "V", "x"])
    if kind == "note":
        return (
            ""
            if rng.random() < 0.6
            else rng.choice([str(rng.randint(1, 30)), "V.%02d" % rng.randint(1, 30), words(rng, 1, 4)])
        )
    if kind == "short":
        return words(rng, 1, 3)
    return words(rng, 5, 16) if rng.random() < long else words(rng, 2, 5)


def words(rng, low, high):
    text = " ".join(rng.choices(WORDS, k=rng.randint(low, high)))
    return text[:1].upper() + text[1:]


BOLD = "\b"  # opens a bold paragraph


def paragraphs(rng, most):
    """The text of a tall cell: whole sentences, items of a list, now and then a blank line or a code of its own."""
    heads = rng.random() < 0.3
    parts, item = [], rng.choice(["", "", "- ", "+ ", "%d. ", "%s) "])
    for n in range(rng.randint(1, most)):
        lead = item % (n + 1) if "%d" in item else item % "abcdefghijklm"[n] if "%s" in item else item
        bold = BOLD if heads and rng.random() < 0.4 else ""
        parts.append(
            bold
            + lead
            + words(rng, *rng.choice([(2, 6), (5, 18), (5, 18), (14, 40)]))
            + rng.choice([".", ".", ";", ""])
        )
        if rng.random() < 0.12:
            parts.append("")
    if rng.random() < 0.25:
        parts += rng.choice([[], [""]]) + ["Mã TTHC: %d.%06d" % (rng.randint(1, 3), rng.randint(1, 20000))]
    return "\n".join(parts)


class Table:
    """Texts and spans on a grid, before anything is drawn."""

    def __init__(self, rng, template=None):
        self.rng = rng
        self.template = template or rng.choices(list(TEMPLATES), [5, 4, 3, 3, 3, 2, DECISIONS])[0]
        self.kinds = rng.choice(TEMPLATES[self.template]).split()
        if self.template == "decision":
            pass
        elif rng.random() < 0.25:
            self.kinds = [rng.choice(["number", "name"])] + rng.choices(list(WEIGHTS), k=rng.randint(1, 9))
            while self.kinds.count("name") > 2:
                self.kinds.remove("name")
        elif rng.random() < 0.2 and len(self.kinds) < 9:
            self.kinds += ["money"] * rng.randint(1, 10 - len(self.kinds))
        while len(self.kinds) < 2:
            self.kinds.append("money")
        self.columns = len(self.kinds)
        self.cells, self.taken, self.rows, self.head = [], set(), 0, 0
        if (
            self.template != "form"
            and rng.random() < (0.75 if self.template == "decision" else 0.93)
            or rng.random() < 0.3
        ):
            self.add_head()
        if self.template == "decision":
            return self.add_prose()
        self.add_body(rng.choice([rng.randint(2, 6), rng.randint(4, 14), rng.randint(8, 30)]))

    def put(self, row, column, text, rows=1, columns=1, **look):
        places = {(r, c) for r in range(row, row + rows) for c in range(column, column + columns)}
        if places & self.taken:
            return
        self.taken |= places
        self.cells.append(dict(at=[row, column, rows, columns], text=text, **look))

    def add_head(self):
        rng, levels, at = self.rng, 1, 0
        if self.columns > 3 and rng.random() < 0.38:
            levels = 2 if rng.random() < 0.85 else 3
        style, upper = rng.choice(["bold", "bold", "bold", "", "italic"]), rng.random() < 0.2
        look = dict(style=style, align="center", middle=rng.random() < 0.8)
        title = lambda kind: (lambda t: t.upper() if upper else t)(
            rng.choice(HEADS[kind]) if rng.random() < 0.75 else words(rng, 1, 5)
        )
        while at < self.columns:
            width = rng.randint(2, 4) if levels > 1 and at and rng.random() < 0.5 else 1
            width = min(width, self.columns - at)
            if width == 1:
                self.put(0, at, title(self.kinds[at]), levels, 1, **look)
            else:
                deep = levels == 3 and width > 2 and rng.random() < 0.6
                self.put(0, at, words(rng, 1, 4), levels - 1 if levels == 3 and not deep else 1, width, **look)
                if deep:
                    self.put(1, at, words(rng, 1, 3), 1, 2, **look)
                    for c in range(at + 2, at + width):
                        self.put(1, c, title(self.kinds[c]), 2, 1, **look)
                for c in range(at, at + width):
                    self.put(levels - 1, c, title(self.kinds[c]), **look)
            at += width
        used = {r for r, _ in self.taken}
        self.rows = self.head = max(used) + 1
        if rng.random() < 0.15:  # a row that numbers the columns
            for c in range(self.columns):
                self.put(
                    self.rows,
                    c,
                    rng.choice([str(c + 1), "(%d)" % (c + 1)]) if c or rng.random() < 0.5 else "A",
                    style=rng.choice(["", "italic"]),
                    align="center",
                )
            self.rows = self.head = self.rows + 1

    def add_prose(self):
        """Few tall rows. Where a page breaks, a row goes on with the rest of its texts and empty cells beside them."""
        rng, first = self.rng, self.rows
        last = first + rng.choice([1, 1, 2, 2, 2, 3, 3, 4, 5, 6])
        long = rng.choice([2, 3, 5, 8]) if last - first < 3 else rng.choice([1, 2])
        aligns = [
            rng.choice(["left", "justify", "justify", "center"]) if k == "prose" else ALIGN[k] for k in self.kinds
        ]
        middles = (
            [rng.random() < 0.45] * self.columns if rng.random() < 0.6 else [rng.random() < 0.5 for _ in self.kinds]
        )
        shared = rng.randrange(1, self.columns) if last - first > 1 and rng.random() < 0.3 else None
        if shared is not None:  # one text for several rows
            at = first
            while at < last:
                high = min(rng.randint(1, 4), last - at)
                self.put(at, shared, paragraphs(rng, 2), high, 1, align=aligns[shared], middle=middles[shared])
                at += high
        for r in range(first, last):
            if rng.random() < 0.16:
                self.put(
                    r,
                    0,
                    rng.choice(["I. ", "A. ", "Lĩnh vực: ", ""]) + words(rng, 2, 9),
                    1,
                    self.columns,
                    style=rng.choice(["bold", "bold", "italic", "bold italic"]),
                    align=rng.choice(["left", "center"]),
                )
                continue
            rest = r == first and rng.random() < 0.35 or r == last - 1 and rng.random() < 0.1
            for c, kind in enumerate(self.kinds):
                if rest and rng.random() < 0.6:
                    text = ""
                elif kind == "prose":
                    text = paragraphs(rng, rng.choice([1, 1, long]))
                elif kind == "number":
                    text = "%d" % (r - first + 1) + rng.choice(["", "."])
                else:
                    text = value(rng, kind, 0.5)
                self.put(r, c, text, align=aligns[c], middle=middles[c])
        self.rows, self.blank = last, 0

    def add_body(self, count):
        rng, first = self.rng, self.rows
        last, number = first + count, 0
        empty = rng.choice([0, 0, 0, 0.05, 0.15, 0.4])
        long, middle = rng.choice([0, 0, 0.1, 0.3, 0.6]), rng.random() < 0.5
        sections = rng.choice([0, 0, 0, 0.08, 0.2])
        total = rng.randint(1, 3) if self.template == "invoice" and rng.random() < 0.7 or rng.random() < 0.1 else 0
        total = min(total, count - 1)
        grouped = rng.random() < (0.6 if self.template == "timetable" else 0.12)
        merges = rng.choice([0, 0, 0.03]) if self.template != "timetable" else rng.choice([0, 0.05, 0.12])
        if self.template == "form":
            merges = rng.choice([0, 0.1, 0.2])
        aligns = [ALIGN[k] if rng.random() < 0.8 else rng.choice(["left", "center", "right"]) for k in self.kinds]
        start = rng.random() < 0.5 and self.columns > 3 and self.kinds[0] == "number"
        if grouped:  # neighbouring rows share their first cells
            at = first
            while at < last - total:
                high = min(rng.randint(1, 5), last - total - at)
                self.put(at, 0, value(rng, self.kinds[0], 0), high, 1, align=aligns[0], middle=True)
                if start and high > 1:
                    self.put(at, 1, value(rng, self.kinds[1], 0), high, 1, align=aligns[1], middle=True)
                at += high
        self.blank = rng.randint(1, 6) if rng.random() < 0.08 and count - total > 2 else 0  # rows left free at the end
        for r in range(first, last):
            bold = "bold" if rng.random() < (0.15 if self.template == "statement" else 0.03) else ""
            if r >= last - total:
                wide = rng.randint(max(1, self.columns - 3), self.columns - 1)
                self.put(
                    r,
                    0,
                    rng.choice(
                        ["Tổng cộng", "Cộng tiền hàng:", "Tiền thuế GTGT:", "Tổng cộng tiền thanh toán", "Cộng"]
                    ),
                    1,
                    wide,
                    style=rng.choice(["", "bold"]),
                    align=rng.choice(["right", "center", "left"]),
                )
                for c in range(wide, self.columns):
                    self.put(
                        r, c, value(rng, "money") if c == self.columns - 1 or rng.random() < 0.5 else "", align="right"
                    )
                continue
            if r >= last - total - self.blank and r > first + 1 and not grouped:
                for c in range(self.columns):
                    self.put(r, c, "", align="left")
                continue
            if not grouped and rng.random() < sections:
                name = rng.choice(["I. ", "II. ", "A. ", "B. ", ""]) + words(rng, 2, 7)
                if rng.random() < 0.6:
                    self.put(r, 0, name, 1, self.columns, style="bold", align=rng.choice(["left", "left", "center"]))
                    continue
                if self.columns > 2:
                    self.put(r, 0, name, 1, rng.randint(2, self.columns - 1), style="bold", align="left")
            number += 1
            for c, kind in enumerate(self.kinds):
                if (r, c) in self.taken:
                    continue
                text = str(number) if kind == "number" else value(rng, kind, long)
                if kind != "number" and c and rng.random() < empty:
                    text = ""
                if c and rng.random() < merges:
                    rows, columns = rng.choice([(1, 2), (1, 2), (1, 3), (2, 1), (2, 1), (2, 2), (3, 1)])
                    if r + rows <= last - total and c + columns <= self.columns:
                        text = words(rng, 2, 6)
                        self.put(r, c, text, rows, columns, align="center", middle=True)
                self.put(r, c, text, align=aligns[c], style=bold, middle=middle)
        self.rows = last
