"""Pages of official decisions: the decision itself and the tables that are published with it."""
from tables.content import Table
from tables.draw import Sheet


def signing_mark(p):
    """The small print that a signing program leaves at the top of the first page."""
    rng, pt = p.rng, p.pt
    x, y, colour = (
        p.left + (p.right - p.left) * rng.uniform(0.4, 0.75),
        rng.uniform(5, 20) * pt,
        rng.choice([p.ink, (30, 60, 190), (200, 30, 30)]),
    )
    if rng.random() < 0.5:
        r = rng.uniform(12, 18) * pt
        p.draw.ellipse([x - 2.2 * r, y, x - 0.2 * r, y + 2 * r], (215, 40, 30), (235, 180, 40), max(1, round(2 * pt)))
        p.mark("header_image", [x - 2.2 * r, y, x - 0.2 * r, y + 2 * r])
    lines = [
        "Ký bởi: " + p.words(3, 6),
        "Thời gian ký: %02d/02/2025 10:%02d:12 +07:00" % (rng.randint(1, 28), rng.randint(10, 59)),
    ]
    end = p.write(
        "header",
        x,
        p.right + 20 * pt,
        y,
        lines,
        scale=rng.uniform(6, 9) / p.size,
        align="left",
        leading=1.15,
        ink=colour,
    )
    p.top = max(p.top, end + rng.uniform(2, 14) * pt)


def decision(p):
    if p.rng.random() < 0.3:
        signing_mark(p)
    p.furniture(header=False)
    y = p.title(
        p.letterhead(p.top), p.rng.choice(["QUYẾT ĐỊNH", "NGHỊ QUYẾT", "THÔNG BÁO", "KẾ HOẠCH", "BÁO CÁO"]), True
    )
    if p.rng.random() < 0.5:
        y = (
            p.write("paragraph_title", p.left, p.right, y, p.words(3, 7).upper(), style="bold", align="center")
            + 0.4 * p.line
        )
    style = p.rng.choice(["", "italic", "italic"])
    for _ in range(p.rng.randint(1, 8)):
        y = p.paragraph(p.left, p.right, y, p.bottom, 12, 40, style=style)
    if p.rng.random() < 0.5:
        y = (
            p.write(
                "text", p.left, p.right, y, "Theo đề nghị của " + p.words(2, 10) + ".", style=style, indent=p.indent
            )
            + p.gap * p.line
        )
    if p.rng.random() < 0.6:
        y = p.write("paragraph_title", p.left, p.right, y, "QUYẾT ĐỊNH:", style="bold", align="center") + 0.4 * p.line
    end = p.bottom - p.rng.choice([0, 170]) * p.pt
    y = p.body(p.left, p.right, y, end, {"paragraph": 10, "items": 1, "heading": 2})
    if end < p.bottom and y < p.bottom - 120 * p.pt:
        p.closing(y + 0.4 * p.line, True)


def annex(p):
    """What is published with a decision: a title and ruled tables whose tall cells go on over the pages."""
    rng, pt = p.rng, p.pt
    p.left, p.right = rng.uniform(20, 60) * pt, p.width - rng.uniform(20, 50) * pt
    p.size, p.gap = rng.choice([10, 11, 12, 13, 13, 14]), min(p.gap, 0.3)
    first = rng.random() < 0.4
    if rng.random() < 0.75:
        p.write("number", p.left, p.right, p.top - rng.uniform(14, 30) * pt, str(rng.randint(2, 30)), align="center")
    elif first and rng.random() < 0.5:
        signing_mark(p)
    y = p.top
    if first:
        y = annex_title(p, y)
    for _ in range(rng.choice([1, 1, 1, 2])):
        if first or rng.random() < 0.1:
            for _ in range(rng.choice([0, 0, 1, 2])):
                y = (
                    p.write(
                        "paragraph_title",
                        p.left,
                        p.right,
                        y,
                        rng.choice("ABI*") + ". " + p.words(3, 12).upper(),
                        style="bold",
                        align="left",
                        indent=rng.choice([0, 20]),
                    )
                    + rng.choice([0, 0.3]) * p.line
                )
            if rng.random() < 0.2:
                y = p.paragraph(p.left, p.right, y, p.bottom, 10, 60)
        y = tall_table(p, y) + rng.uniform(0.4, 1.2) * p.line
    if p.bottom - y > 3 * p.line and rng.random() < 0.5:
        y = p.write(
            "text",
            p.left,
            p.right,
            y,
            "Ghi chú: " + p.words(4, 25) + ".",
            style=rng.choice(["", "italic"]),
            align="left",
        )
    if p.bottom - y > 130 * pt and rng.random() < 0.2:
        p.closing(y)


def annex_title(p, y):
    rng, start = p.rng, y
    lines = [rng.choice(["Phụ lục", "PHỤ LỤC", "DANH MỤC", "Phụ lục %d" % rng.randint(1, 5)])][: rng.choice([0, 1, 1])]
    lines += [p.words(6, 14).upper() for _ in range(rng.randint(1, 4))]
    y = p.write("doc_title", p.left, p.right, y, lines, style="bold", align="center", leading=1.2)
    if rng.random() < 0.85:
        text = "(%s Quyết định số %s/QĐ-UBND ngày %s tháng %02d năm 2025 của %s)" % (
            rng.choice(["Ban hành kèm theo", "Kèm theo"]),
            rng.choice(["   ", "%d" % rng.randint(10, 3000)]),
            rng.choice(["   ", "%02d" % rng.randint(1, 28)]),
            rng.randint(1, 12),
            p.words(3, 9),
        )
        y = p.write("text", p.left, p.right, y, text, style="italic", align="center", leading=1.2)
    if rng.random() < 0.5:
        half = rng.uniform(30, 80) * p.pt
        p.draw.line([p.width / 2 - half, y + 3 * p.pt, p.width / 2 + half, y + 3 * p.pt], p.ink)
    if rng.random() < 0.4:
        p.seal(p.left + (p.right - p.left) * rng.uniform(0.1, 0.3), start + rng.uniform(0, 40) * p.pt)
    return y + rng.uniform(0.6, 1.5) * p.line


def tall_table(p, y):
    rng, room = p.rng, p.bottom - y
    for _ in range(10):
        table = Table(rng, "decision")
        sheet = Sheet(rng, p.fonts, table, p.size * p.pt * rng.choice([0.9, 1, 1]), p.right - p.left, p.family)
        if sheet.ys[-1] <= room:
            break
    else:
        return p.table(p.left, p.right, y, p.bottom, title=False)
    if sheet.ys[-1] > 0.6 * room and rng.random() < 0.7:  # it goes on overleaf
        sheet.ys[-1] = room
    sheet.paint((2, 2, 3, 3), p.image.getpixel((0, 0)))
    p.image.paste(sheet.image, (int(p.left) - 2, int(y) - 2))
    box = [p.left, y, p.right, y + sheet.ys[-1]]
    p.mark("table", box)
    return box[3]
