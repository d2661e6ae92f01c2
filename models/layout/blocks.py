"""The blocks that office documents are made of, each drawn and marked with its class."""
from layout.letter import Letter
from shared.drawing import CLASSES, union

UNITS = "kg cái bộ chiếc mét hộp thùng giờ tấn lít".split()


class Document(Letter):
    """A page with blocks. A block method draws between x0 and x1 from y down, keeps above `bottom`
    and returns the y below the block; without room for it, it writes a paragraph instead."""

    def paragraph(self, x0, x1, y, bottom, low=15, high=110, **how):
        how.setdefault("indent", self.indent)
        if self.rng.random() < 0.08:  # a sentence on a line of its own is no heading
            low, high = 5, 11
        text, lead = self.words(low, high) + self.rng.choice([".", ".", ".", ";", ";"]), 0
        if self.rng.random() < 0.18:  # "Điều 5. ..." or a few bold words open the paragraph
            opening = self.rng.choice(["Điều %d. ", "%d. ", "Khoản %d: "]) % self.rng.randint(1, 40)
            text, lead = opening + text, self.rng.randint(2, 6)
        return self.write("text", x0, x1, y, text, lead=lead, limit=bottom, **how) + self.gap * self.line

    def heading(self, x0, x1, y, bottom):
        rng = self.rng
        if bottom - y < 4 * self.line:
            return self.paragraph(x0, x1, y, bottom)
        y += rng.choice([0, 0, 0.2, 0.4, 0.8]) * self.line
        kind, text = rng.random(), self.words(2, 9)
        style = rng.choice(["bold", "bold", "bold", "italic", "bold italic"])
        scale = rng.choice([1, 1, 1.1, 1.25, 1.4])
        how = dict(scale=scale, style=style, family=self.title_family, ink=self.accent, leading=1.2)
        number = rng.choice(
            [
                "%d." % rng.randint(1, 9),
                "%d.%d" % (rng.randint(1, 9), rng.randint(1, 9)),
                "%d.%d.%d." % (1, 2, 3),
                "I.",
                "II.",
                "IV.",
                "a)",
                "Điều %d." % rng.randint(1, 60),
                "Mục 2.",
                "",
                "",
            ]
        )
        if kind < 0.12:  # a chapter: two centred lines
            text = ["Chương " + rng.choice(["I", "II", "III", "IV"]), self.words(2, 7).upper()]
            y = self.write("paragraph_title", x0, x1, y, text, align="center", **how)
        else:
            upper = rng.random() < 0.3
            y = self.write(
                "paragraph_title",
                x0,
                x1,
                y,
                number + " " + (text.upper() if upper else text),
                align=rng.choice(["left", "left", "left", "left", "center"]),
                indent=rng.choice([0, 0, self.indent]),
                **how
            )
        return y + rng.choice([0, 0, 0.2, 0.5]) * self.line

    def items(self, x0, x1, y, bottom):
        """A list. One-line items in a row are one block, longer items are a block each."""
        rng, short = self.rng, self.rng.random() < 0.5
        mark, boxes, inset = rng.choice(["-", "-", "•", "+", "1.", "a)", "*"]), [], rng.choice([0, 12, 20, 30])
        for n in range(rng.randint(2, 7)):
            if bottom - y < 1.5 * self.line:
                break
            sign = {"1.": "%d." % (n + 1), "a)": "abcdefgh"[n] + ")"}.get(mark, mark)
            hang = rng.choice([0, 10]) if short else 12
            text = sign + " " + (self.words(2, 7) if short else self.words(20, 50))
            if short and (x1 - x0) < 250 * self.pt:
                text = " ".join(text.split()[:4])
            y = self.write(
                None, x0 + inset * self.pt, x1, y, text, hanging=hang, limit=bottom, align="left" if short else None
            )
            boxes.append(self.last)
            y += 0 if short else self.gap * self.line
        if short and boxes:
            boxes = [union(boxes)]
        for box in boxes:
            self.mark("text", box)
        return y + self.gap * self.line

    # Tables

    WIDTHS = {"number": 1.2, "short": 0.8, "code": 0.5, "sum": 1.4, "name": 1.6, "item": 3.4, "long": 3}  # of columns

    def cell(self, kind):
        rng = self.rng
        if kind == "number":
            return rng.choice(
                [
                    "{:,}".format(rng.randint(1, 10 ** rng.randint(1, 9))).replace(",", "."),
                    "%d,%d" % (rng.randint(0, 99), rng.randint(0, 99)),
                    str(rng.randint(1, 100)),
                    "-",
                    "%d%%" % rng.randint(1, 100),
                ]
            )
        if kind == "sum":
            text = "{:,}".format(rng.randint(1, 10 ** rng.randint(5, 12))).replace(",", ".")
            return rng.choice([text] * 5 + ["(%s)" % text, "-"])
        if kind == "code":
            return rng.choice(
                ["%d" % rng.randint(100, 440), "%d" % rng.randint(1, 60), "V.%02d" % rng.randint(1, 30), ""]
            )
        if kind == "short":
            return rng.choice(
                [rng.choice(UNITS), self.words(1, 2), "x", "", "%d/%d" % (rng.randint(1, 28), rng.randint(1, 12))]
            )
        return self.words(*{"name": (1, 3), "item": (2, 7), "long": (3, 14)}[kind])

    def columns(self, x0, x1, statement):
        """The kinds of a new table's columns, the x of their edges, and whether it is a statement of accounts."""
        rng, pt = self.rng, self.pt
        columns = rng.randint(2, max(2, min(10, int((x1 - x0) / (45 * pt)))))
        kinds, statement = [
            rng.choice(["number", "number", "short", "name", "long"]) for _ in range(columns)
        ], statement or rng.random() < 0.18
        if statement:  # accounts: names in a wide column, a code and a note, and sums
            wide = x1 - x0 > 300 * pt
            kinds = ["short"] * (rng.random() < 0.3) + [rng.choice(["long", "item", "item"])]
            kinds += ["code"] * rng.choice([0, 1, 2] if wide else [0]) + ["sum"] * rng.randint(1, 4 if wide else 1)
        weights = [self.WIDTHS[k] * rng.uniform(0.8, 1.2) for k in kinds]
        if not statement and rng.random() < 0.55:
            kinds[0], weights[0] = "index", 0.5
        edges = [x0]
        for w in weights:
            edges.append(edges[-1] + w / sum(weights) * (x1 - x0))
        return kinds, edges, statement

    def wrap(self, text, font, room):
        """The text of a cell cut into at most five lines; words wider than the cell lose their end."""
        lines, used = [""], 0
        for word in text.split():
            while len(word) > 2 and self.fonts.width(font, word) > room:
                word = word[:-1]
            width = self.fonts.width(font, word + " ")
            if used and used + width > room:
                lines.append("")
                used = 0
            lines[-1] += word + " "
            used += width
        return lines[:5]

    def rule(self, ruling, edges, lines, joined, tall):
        """Draws a table's lines, but for those inside merged cells."""
        rng, pt = self.rng, self.pt
        pen, colour = max(1, round(rng.uniform(0.4, 1.1) * pt)), rng.choice([self.ink, self.ink, (130, 130, 130)])
        if ruling in ("grid", "rows", "three", "outer"):
            chosen = {"three": [lines[0], lines[1], lines[-1]], "outer": [lines[0], lines[-1]]}.get(ruling, lines)
            dashed = ruling == "grid" and rng.random() < 0.1
            for ly in chosen:
                if dashed and ly not in (lines[0], lines[-1]):
                    for dx in range(int(edges[0]), int(edges[-1]), max(4, int(3 * pt))):
                        self.draw.line([dx, ly, dx + pt, ly], colour, pen)
                else:
                    self.draw.line([edges[lines.index(ly) in tall], ly, edges[-1], ly], colour, pen)
        if ruling in ("grid", "columns", "outer"):
            for c, ex in enumerate(edges):
                for r, (upper, lower) in enumerate(zip(lines, lines[1:])):
                    if (r, c) not in joined and (ruling != "outer" or c in (0, len(edges) - 1)):
                        self.draw.line([ex, upper, ex, lower], colour, pen)

    def statement(self, x0, x1, y, bottom):
        return self.table(x0, x1, y, bottom, title=False, statement=True)

    def table(self, x0, x1, y, bottom, title=True, rows=None, fill=False, statement=False):
        rng, pt = self.rng, self.pt
        scale = rng.choice([0.75, 0.85, 0.9, 1, 1])
        row_height = self.size * pt * scale * rng.choice([1.25, 1.4, 1.7, 2.1])
        if bottom - y < 4 * row_height + 2 * self.line:
            return self.paragraph(x0, x1, y, bottom)
        y += 0.3 * self.line
        above = title and rng.random() < 0.75
        caption = "%s %d%s %s" % (
            rng.choice(["Bảng", "Bảng", "Table", "Phụ lục"]),
            self.counter,
            rng.choice([".", ":", " -"]),
            self.words(3, 12),
        )
        if not title and rng.random() < 0.15:
            y = (
                self.write(
                    "text",
                    x0,
                    x1,
                    y,
                    "Đơn vị tính: " + rng.choice(["đồng", "triệu đồng", "%"]),
                    style="italic",
                    align="right",
                    scale=0.9,
                )
                + 0.1 * self.line
            )
        caption_how = dict(
            scale=rng.choice([0.9, 1]),
            style=rng.choice(["", "bold", "italic"]),
            align=rng.choice(["center", "center", "left"]),
        )
        caption_at = len(self.boxes)
        if above:
            y = self.write("table_title", x0, x1, y, caption, **caption_how) + rng.uniform(0, 0.4) * self.line
        if not fill and rng.random() < 0.25:
            inset = rng.uniform(0, 0.2) * (x1 - x0)
            x0, x1 = x0 + inset * rng.random() * 2, x1 - inset
        kinds, edges, statement = self.columns(x0, x1, statement)
        columns = len(kinds)
        ruling = rng.choices(
            ["grid", "rows", "three", "none", "outer", "columns"],
            [3, 1, 1, 6, 1, 1] if statement else [10, 2, 2, 3, 1, 1],
        )[0]
        head, zebra = rng.random() < 0.85, rng.random() < 0.15
        head_fill = (
            rng.choice([None, None, None, (225, 225, 225), (210, 225, 240), (250, 230, 200), (40, 80, 140)])
            if head
            else None
        )
        top, pad, lines, ink_boxes = y, rng.uniform(2, 5) * pt, [y], []
        font, leading = self.font(scale), rng.uniform(1.1, 1.3)
        count = rows or (99 if fill else rng.randint(2, rng.choice([5, 10, 30])))
        limit = bottom - (2 * self.line if title and not above else 0)
        empty = rng.randint(1, 8) if rows and rng.random() < 0.35 else 99  # forms print more rows than are filled
        joined = set()  # (row, column) of cells without a line on their left: merged with the cell before
        groups, tall, block = rng.random() < (0.8 if statement else 0.2), set(), rng.choice([0] * 7 + [2, 3, 4])
        for r in range(count + head):
            group = r > 0 and rng.random() < (0.15 if groups else 0.02)
            style = "bold" if r == 0 and head or group else ""
            white = r == 0 and head_fill == (40, 80, 140)
            texts = [self.words(1, 3) if r == 0 and head else str(r) if k == "index" else self.cell(k) for k in kinds]
            if r > empty and r < count - 1 and ruling in ("grid", "columns"):
                texts = [""] * columns
            if ruling == "none" and r and all(not t for t in texts[1:]):
                texts[-1] = self.cell("number")
            if (
                r == 0 and head and statement and rng.random() < 0.5
            ):  # nothing over the names, the currency under each date
                texts = [
                    rng.choice(["Số cuối năm", "Năm nay", "31/12/2023"]) + " VND"
                    if k == "sum"
                    else t
                    if k == "code"
                    else ""
                    for k, t in zip(kinds, texts)
                ]
            elif r == 0 and head and rng.random() < 0.3:
                texts = [t.upper() for t in texts]
            wrapped, span = [], 1
            if r > 0 and columns > 2 and (group or r >= count - 1) and rng.random() < 0.7:  # a group's name or a total
                span = rng.choice([columns, columns - 1, columns - 1, 2])
                texts[:span] = [rng.choice([self.words(1, 4), "Tổng cộng", "Cộng tiền hàng"])] + [""] * (span - 1)
                joined.update((r, c) for c in range(1, span))
            if block and r > head and (r - head) % block:  # the first column's cell goes on from the row above
                tall.add(r)
                texts[0] = ""
            for c, text in enumerate(texts):
                wrapped.append(self.wrap(text, font, edges[span if c == 0 else c + 1] - edges[c] - 2 * pad))
            height = max(row_height, max(map(len, wrapped)) * font.size * leading + pad)
            if y + height > limit:
                break
            colour = head_fill if r == 0 else (238, 242, 246) if zebra and r % 2 == 0 else None
            if colour:
                self.draw.rectangle([x0, y, x1, y + height], colour)
            face = self.font(scale, style)
            for c, out in enumerate(wrapped):
                end = edges[span] if c == 0 else edges[c + 1]
                centred = r == 0 and head or kinds[c] in ("index", "short", "code") and span == 1
                place = "center" if centred else "right" if kinds[c] in ("number", "sum") else "left"
                ty = y + (height - len(out) * font.size * leading) / 2
                for text in out:
                    text = text.strip()
                    w = self.fonts.width(face, text) if text else 0
                    tx = {"left": edges[c] + pad, "right": end - pad - w, "center": (edges[c] + end - w) / 2}[place]
                    if text:
                        self.put((tx, ty), text, (255, 255, 255) if white else self.ink, face)
                        ink_boxes.append([tx, ty + 0.15 * font.size, tx + w, ty + 1.1 * font.size])
                    ty += font.size * leading
            y += height
            lines.append(y)
        if len(lines) < 3:
            if above:  # the caption stands alone: plain text
                self.boxes[caption_at][0] = CLASSES.index("text")
            return self.paragraph(x0, x1, y + 0.3 * self.line, bottom)
        self.rule(ruling, edges, lines, joined, tall)
        box = union(ink_boxes) if ruling == "none" and not head_fill and not zebra else [x0, top, x1, y]
        self.mark("table", box)
        if title and not above and rng.random() < 0.6:
            y = self.write("table_title", x0, x1, y + 0.3 * self.line, caption, **caption_how)
        self.counter += 1
        return y + rng.uniform(0.5, 1.2) * self.line

    def figure(self, x0, x1, y, bottom, label=None, title=True):
        rng, label = self.rng, label or self.rng.choice(["image", "image", "chart"])
        width = (x1 - x0) * rng.choice([1, 1, 0.8, 0.6, 0.45])
        height = min(width * rng.uniform(0.4, 1), bottom - y - 3 * self.line)
        if height < 55 * self.pt:
            return self.paragraph(x0, x1, y, bottom)
        left = x0 + (x1 - x0 - width) * rng.choice([0.5, 0.5, 0.5, 0, 1])
        y += 0.4 * self.line
        box = self.picture(label, [left, y, left + width, y + height])
        y = max(y + height, box[3]) + rng.uniform(0.1, 0.7) * self.line
        if title and rng.random() < 0.8:
            names = ["Biểu đồ", "Hình", "Đồ thị"] if label == "chart" else ["Hình", "Hình", "Ảnh", "Figure", "Sơ đồ"]
            name = rng.choice(names)
            self.counter += 1
            y = self.write(
                "chart_title" if label == "chart" else "figure_title",
                x0,
                x1,
                y,
                "%s %d%s %s" % (name, self.counter, rng.choice(".:"), self.words(3, 18)),
                scale=rng.choice([0.8, 0.9, 1]),
                style=rng.choice(["", "italic", "bold"]),
                align=rng.choice(["center", "center", "left"]),
            )
        return y + rng.uniform(0.4, 1) * self.line

    def furniture(self, header=None):
        """Page header, footer and page number; narrows self.top and self.bottom to what is left."""
        rng, pt, small = self.rng, self.pt, self.rng.choice([0.7, 0.8, 0.9])
        page = rng.choice(
            ["%d", "%d", "%d", "- %d -", "Trang %d", "Trang %d/20", "%d | Trang", "Page %d of 9"]
        ) % rng.randint(1, rng.choice([9, 60, 300]))
        place = rng.choice(["top", "bottom", "bottom", "bottom", None])
        side = rng.choice(["center", "center", "right", "left"])
        if not header and rng.random() < 0.3:  # the plain number over the middle, as official letters have it
            page, place, side, small = str(rng.randint(2, 30)), "top", "center", rng.choice([0.9, 1, 1.1])
        how = dict(scale=small, leading=1.15)
        if header if header is not None else rng.random() < 0.45:
            y = max(14 * pt, self.top - rng.uniform(24, 34) * pt)
            left = self.left
            if rng.random() < 0.2:
                size = rng.uniform(16, 34) * pt
                logo = [left, y - size * 0.3, left + size * rng.uniform(1, 2.5), y + size * 0.7]
                left = self.picture("header_image", logo, "photo")[2] + 8 * pt
            free = place != "top" or side == "center"
            align = rng.choice(["left", "right", "center"]) if free else {"left": "right", "right": "left"}[side]
            if place == "top" and side == "center":
                place = "bottom"
            end = self.write(
                "header",
                left,
                self.right,
                y,
                self.words(3, 10)[:60],
                align=align,
                style=rng.choice(["", "italic"]),
                **how
            )
            if align != "center" and place != "top" and rng.random() < 0.3:
                self.write(
                    "header",
                    left,
                    self.right,
                    y,
                    self.words(2, 3),
                    align={"left": "right", "right": "left"}[align],
                    **how
                )
            if rng.random() < 0.5:
                self.draw.line(
                    [self.left, end + 2 * pt, self.right, end + 2 * pt],
                    self.accent,
                    max(1, round(pt * rng.choice([0.5, 1, 2]))),
                )
            self.top = max(self.top, end + 10 * pt)
        if place == "top":
            self.write(
                "number",
                self.left,
                self.right,
                max(12 * pt, self.top - rng.uniform(18, 32) * pt),
                page,
                align=side,
                **how
            )
        y = self.bottom + rng.uniform(8, 18) * pt
        if rng.random() < 0.35:
            align = "left" if side != "left" else "right"
            text = [self.words(3, 9)[:55] for _ in range(rng.choice([1, 1, 2]))]
            if place == "bottom" and side == "center":
                side = "right"
            self.write(
                "footer",
                self.left,
                self.right,
                y,
                text,
                align=align if place == "bottom" else rng.choice(["left", "center"]),
                **how
            )
            if rng.random() < 0.5:
                self.draw.line([self.left, y - 2 * pt, self.right, y - 2 * pt], self.accent, max(1, round(pt * 0.6)))
            if rng.random() < 0.05:
                self.picture("footer_image", [self.right - 60 * pt, y, self.right - 25 * pt, y + 16 * pt], "photo")
        if place == "bottom":
            self.write("number", self.left, self.right, y, page, align=side, **how)
        if rng.random() < 0.03:
            self.vertical(self.words(5, 14))

    def footnotes(self, x0, x1):
        """Notes under a short rule at the foot; returns the new bottom of the body."""
        notes, font = self.rng.randint(1, 3), self.size * self.pt * 0.75
        texts = ["%d %s" % (n + 1, self.words(6, 28)) for n in range(notes)]
        rows = sum(1 + int(self.font(0.75).getlength(t) / (x1 - x0) * 1.08) for t in texts)
        y = self.bottom - rows * font * 1.2
        start = y - 5 * self.pt
        self.draw.line([x0, start, x0 + 110 * self.pt, start], self.ink)
        for text in texts:
            y = self.write("footnote", x0, x1, y, text, scale=0.75, leading=1.2, align="left")
        return start - 0.6 * self.line

    def formula(self, x0, x1, y, bottom):
        rng, pt = self.rng, self.pt
        if bottom - y < 4 * self.line:
            return self.paragraph(x0, x1, y, bottom)
        y += 0.3 * self.line
        middle, font, small = y + self.line * 0.8, self.font(1.1, "italic"), self.font(0.7, "italic")
        x = start = x0 + (x1 - x0) * rng.uniform(0.12, 0.38)
        top, low = middle, middle
        while x < x1 - (x1 - x0) * 0.25 and (x < start + 50 * pt or rng.random() < 0.85):
            if rng.random() < 0.3:  # a fraction
                a, b = (rng.choice(["a + b", "2x", "1", "dy", "n(n+1)", "∑ x"]) for _ in range(2))
                w = max(font.getlength(a), font.getlength(b)) + 4 * pt
                self.put((x + 2 * pt, middle - font.size * 1.25), a, self.ink, font)
                self.put((x + 2 * pt, middle + font.size * 0.1), b, self.ink, font)
                self.draw.line([x, middle, x + w, middle], self.ink)
                top, low, x = min(top, middle - font.size), max(low, middle + font.size * 1.2), x + w + 4 * pt
            else:
                sign = rng.choice(
                    ["x", "y", "f(x)", "=", "=", "+", "−", "∑", "∫", "α", "β", "log", "≤", "(a − b)", "√2"]
                )
                self.put((x, middle - font.size * 0.6), sign, self.ink, font)
                x += font.getlength(sign) + 3 * pt
                top, low = min(top, middle - font.size * 0.45), max(low, middle + font.size * 0.5)
                if rng.random() < 0.35:
                    self.put(
                        (x - 2 * pt, middle - font.size * rng.choice([0.9, 0.1])), rng.choice("2ni"), self.ink, small
                    )
                    x += 4 * pt
        self.mark("formula", [start, top, x, low])
        if rng.random() < 0.5:
            self.write(
                "formula_number",
                x0,
                x1,
                middle - font.size * 0.6,
                "(%d.%d)" % (rng.randint(1, 9), rng.randint(1, 30)),
                align="right",
            )
        return low + 0.7 * self.line

    def program(self, x0, x1, y, bottom):
        rng, rows = self.rng, self.rng.randint(5, 14)
        if bottom - y < (rows + 2) * self.line:
            return self.paragraph(x0, x1, y, bottom)
        top, boxes = y, []
        for n in range(rows):
            y = self.write(
                None,
                x0 + 6 * self.pt + rng.choice([0, 12, 24, 36]) * self.pt,
                x1,
                y + 0.1 * self.line,
                rng.choice(
                    [
                        "if x > 0 then",
                        "for i = 1 to n do",
                        "return x + 1",
                        "end",
                        "while a != b:",
                        "s = s + a[i]",
                        "def f(n):",
                    ]
                ),
                scale=0.85,
                align="left",
                leading=1.2,
                style="bold" if n == 0 else "",
            )
            boxes.append(self.last)
        box = union(boxes)
        if rng.random() < 0.6:
            box = [x0, top - 2 * self.pt, x1, y + 2 * self.pt]
            self.draw.rectangle(box, None, self.ink)
        self.mark("algorithm", box)
        return y + self.line

    def references(self, x0, x1, y, bottom):
        heading = self.rng.choice(["Tài liệu tham khảo", "TÀI LIỆU THAM KHẢO", "References"])
        y = self.write("paragraph_title", x0, x1, y, heading, style="bold", align="left") + 0.3 * self.line
        n = 0
        while bottom - y > 2 * self.line and n < 25:
            n += 1
            y = (
                self.write(
                    "reference", x0, x1, y, "[%d] %s" % (n, self.words(12, 30)), scale=0.85, hanging=16, limit=bottom
                )
                + 0.2 * self.line
            )
        return y

    def contents(self, x0, x1, y, bottom):
        """A table of contents with leader dots; the whole list is one block."""
        rng, boxes, count = self.rng, [], self.rng.randint(6, 40)
        y = (
            self.write(
                "paragraph_title",
                x0,
                x1,
                y,
                self.rng.choice(["MỤC LỤC", "Mục lục", "DANH MỤC BẢNG"]),
                style="bold",
                align="center",
                scale=1.2,
            )
            + 0.6 * self.line
        )
        font, dots = self.font(), rng.random() < 0.8
        for n in range(count):
            if bottom - y < 1.5 * self.line:
                break
            inset = rng.choice([0, 0, 14, 28]) * self.pt
            y2 = self.write(
                None,
                x0 + inset,
                x1 - 40 * self.pt,
                y,
                "%d.%d %s" % (n // 4 + 1, n % 4 + 1, self.words(3, 12)),
                align="left",
                style=rng.choice(["", "", "bold"]),
            )
            boxes.append(self.last)
            start, mark = self.last[2] + 4 * self.pt if y2 - y < 1.5 * self.line else x0 + 90 * self.pt, str(n * 2 + 1)
            if dots:
                count_dots = int((x1 - 22 * self.pt - start) / font.getlength("."))
                self.put((start, y2 - self.line), "." * max(0, count_dots), self.ink, font)
            self.put((x1 - font.getlength(mark), y2 - self.line), mark, self.ink, font)
            boxes.append([start, self.last[1], x1, self.last[3]])
            y = y2
        if boxes:
            self.mark("content", union(boxes))
        return y + self.line

    # Body

    MIX = {"paragraph": 10, "heading": 4, "items": 2.5, "table": 1.6, "figure": 1.2, "formula": 0.4, "program": 0.06}

    def body(self, x0, x1, y, bottom, mix=None):
        mix, guard = mix or self.MIX, 0
        while y < bottom - 1.3 * self.line and guard < 60:
            y, guard = getattr(self, self.pick(mix))(x0, x1, y, bottom), guard + 1
        return y
