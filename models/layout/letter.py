"""The blocks at the head and foot of letters, contracts and forms: letterheads, titles, form fields and signers."""
import cv2
import numpy as np

from shared.drawing import WORDS, Page, union


class Letter(Page):
    """A page with such blocks; the methods return the y below what they drew."""

    electronic = False  # signed by a program and not by hand

    def electronic_signature(self, x0, x1, y):
        """The frame that a signing program leaves: who signed and when. Its text is one block."""
        rng, pt = self.rng, self.pt
        colour = rng.choice([(200, 30, 30), (220, 40, 40), (20, 130, 60), (40, 40, 40)])
        inset = (x1 - x0) * rng.uniform(0.02, 0.12)
        lines = ["Signature Valid"] * (rng.random() < 0.7) + ["Ký bởi: CÔNG TY " + self.words(2, 6).upper()]
        lines += ["Ký ngày: %02d/%02d/20%d" % (rng.randint(1, 28), rng.randint(1, 12), rng.randint(18, 26))]
        end = self.write(
            "text",
            x0 + inset + 4 * pt,
            x1 - inset - 4 * pt,
            y + 3 * pt,
            lines,
            ink=colour,
            align="left",
            leading=1.2,
            scale=rng.choice([0.75, 0.85, 1]),
            family=self.pick(self.fonts.weights),
        )
        if rng.random() < 0.8:
            self.draw.rectangle([x0 + inset, y, x1 - inset, end + 3 * pt], None, colour, max(1, round(0.7 * pt)))
        if rng.random() < 0.5:  # a tick behind the text
            mask, h = np.zeros((int(end - y) + 1, int(end - y) + 1), np.uint8), end - y
            tick = np.array([[0.1, 0.5], [0.4, 0.85], [0.9, 0.1]]) * h
            cv2.polylines(mask, [tick.astype(np.int32)], False, 150, max(2, int(h * 0.12)), cv2.LINE_AA)
            self.blend(mask / 255, (x0 + x1 - h) / 2, y, (90, 190, 90))
        return end + 6 * pt

    def signer(self, x0, x1, y, seal=None):
        """Office, signature and name, centred between x0 and x1."""
        rng = self.rng
        lines = [self.words(1, 3).upper() for _ in range(rng.choice([1, 1, 2, 3]))]
        if rng.random() < 0.35:
            lines.append("(Ký, ghi rõ họ tên)")
        y = self.write("text", x0, x1, y, lines, style="bold", align="center", leading=1.2)
        if self.electronic and rng.random() < 0.7:
            return self.electronic_signature(x0, x1, y + 4 * self.pt)
        room = rng.uniform(45, 75) * self.pt
        if rng.random() < 0.65:
            self.signature((x0 + x1) / 2 + rng.uniform(-15, 15) * self.pt, y + room / 2)
        if seal if seal is not None else rng.random() < 0.5:
            self.seal(x0 + (x1 - x0) * rng.uniform(0.05, 0.5), y + room * rng.uniform(0.2, 0.6))
        y += room
        if rng.random() < 0.9:
            y = self.write(
                "text",
                x0,
                x1,
                y,
                " ".join(self.rng.choice(WORDS).capitalize() for _ in range(3)),
                style="bold",
                align="center",
            )
        return y

    def title(self, y, text=None, subtitle=None):
        rng = self.rng
        lines = [text or self.words(2, 10).upper()]
        scale = rng.choice([1, 1, 1.1, 1.25, 1.4, 1.7])
        y = self.write(
            None,
            self.left,
            self.right,
            y,
            lines,
            scale=scale,
            style="bold",
            align="center",
            family=self.title_family,
            ink=self.accent,
            leading=1.2,
        )
        boxes = [self.last]
        if subtitle if subtitle is not None else rng.random() < 0.4:  # the subject line belongs to the title
            room = rng.choice([0, 0.05, 0.12]) * (self.right - self.left)
            opening = rng.choice(["Về việc ", "V/v ", "Công bố ", "", "Ban hành "])
            y = self.write(
                None,
                self.left + room,
                self.right - room,
                y,
                opening + self.words(5, rng.choice([20, 45])),
                style=rng.choice(["bold", "bold", "italic"]),
                align="center",
                leading=1.2,
            )
            boxes.append(self.last)
        self.mark("doc_title", union(boxes))
        if rng.random() < 0.3:
            w = rng.uniform(30, 60) * self.pt
            self.draw.line([self.width / 2 - w, y + 2 * self.pt, self.width / 2 + w, y + 2 * self.pt], self.ink)
            y += 4 * self.pt
        if rng.random() < 0.2:
            text = rng.choice(
                [
                    "Số: %d/HĐKT",
                    "Tại ngày %d tháng 12 năm 2019",
                    "(Ban hành kèm theo Quyết định số %d)",
                    "Kỳ báo cáo: quý %d",
                ]
            ) % rng.randint(1, 30)
            y = self.write(
                "text",
                self.left,
                self.right,
                y + rng.uniform(0, 0.3) * self.line,
                text,
                style=rng.choice(["", "italic"]),
                align="center",
            )
        return y + rng.uniform(0.5, 1.5) * self.line

    def issuer(self, x0, x1, y):
        """A company's name and address as printed at the head of its papers: one block."""
        rng, align = self.rng, self.rng.choice(["left", "left", "center"])
        name = rng.choice(["CÔNG TY ", "Công ty TNHH ", "CÔNG TY CỔ PHẦN ", "CỬA HÀNG "]) + self.words(2, 4)
        y = self.write(
            None,
            x0,
            x1,
            y,
            name.upper() if rng.random() < 0.6 else name,
            style="bold",
            align=align,
            ink=self.accent,
            leading=1.2,
        )
        boxes = [self.last]
        for text in [
            "Địa chỉ: " + self.words(5, 12),
            "Mã số thuế: 0%d" % rng.randint(10**8, 10**9),
            "Điện thoại: 0%d" % rng.randint(10**8, 10**9),
        ][: rng.randint(0, 3)]:
            y = self.write(None, x0, x1, y, text, scale=rng.choice([0.8, 0.9, 1]), align=align, leading=1.2)
            boxes.append(self.last)
        self.mark("header", union(boxes))
        return y + 0.5 * self.line

    def centred_motto(self, y):
        """The national motto alone, as over contracts and applications."""
        rng, pt, how = self.rng, self.pt, dict(align="center", leading=1.2, scale=self.rng.choice([1, 1, 1.1]))
        lines = ["CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", "Độc lập - Tự do - Hạnh phúc"]
        y = self.write("header", self.left, self.right, y, lines, style="bold", **how)
        if rng.random() < 0.8:
            w = rng.uniform(30, 90) * pt
            middle = (self.left + self.right) / 2
            self.draw.line([middle - w, y + 1.5 * pt, middle + w, y + 1.5 * pt], self.ink, max(1, round(pt * 0.6)))
        elif rng.random() < 0.5:
            y = self.write(
                "header", self.left, self.right, y, rng.choice(["-------------", "----o0o----", "***"]), **how
            )
        if rng.random() < 0.25:
            y = self.write(
                "header",
                self.left,
                self.right,
                y + 5 * pt,
                "Hà Nội, ngày %d tháng %d năm %d" % (rng.randint(1, 28), rng.randint(1, 12), rng.randint(2005, 2026)),
                align="right",
                style="italic",
            )
        return y + rng.uniform(0.5, 1.6) * self.line

    def letterhead(self, y):
        """The issuing body on the left and the national motto on the right, then number and date."""
        rng, pt = self.rng, self.pt
        if rng.random() < 0.22:
            return self.centred_motto(y)
        split = self.left + (self.right - self.left) * rng.uniform(0.36, 0.5)
        how = dict(align="center", leading=1.2, scale=rng.choice([0.9, 1, 1]) * min(1, 12.5 / self.size))
        left_end = split - 6 * pt
        motto = "CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM"
        how["scale"] *= min(1, 0.98 * (self.right + 4 * pt - split) / self.font(how["scale"], "bold").getlength(motto))
        superior = rng.random() < 0.6
        lines = [self.words(2, 5).upper()] if superior else []
        ly = y
        if lines:
            ly = self.write(None, self.left - 8 * pt, left_end, y, lines, **how)
        first = self.last if lines else None
        ly = self.write(
            None,
            self.left - 8 * pt,
            left_end,
            ly,
            rng.choice(["CÔNG TY ", "ỦY BAN NHÂN DÂN ", "SỞ ", "TRƯỜNG ", "PHÒNG "]) + self.words(1, 5).upper(),
            style="bold",
            **how
        )
        self.mark("header", union([first, self.last]) if first else self.last)
        ry = self.write(None, split + 6 * pt, self.right + 10 * pt, y, motto, style="bold", **how)
        first = self.last
        ry = self.write(
            None, split + 6 * pt, self.right + 10 * pt, ry, "Độc lập - Tự do - Hạnh phúc", style="bold", **how
        )
        self.mark("header", union([first, self.last]))
        for x, end, w in (
            ((self.left - 8 * pt + left_end) / 2, ly, rng.uniform(20, 40)),
            ((split + self.right + 16 * pt) / 2, ry, rng.uniform(50, 85)),
        ):
            if rng.random() < 0.85:
                self.draw.line(
                    [x - w * pt, end + 1.5 * pt, x + w * pt, end + 1.5 * pt], self.ink, max(1, round(pt * 0.6))
                )
        below = max(ly, ry) + rng.uniform(4, 14) * pt if rng.random() < 0.7 else None
        if rng.random() < 0.85:
            lines = ["Số: %d/%s" % (rng.randint(1, 3000), rng.choice(["QĐ-UBND", "BC-STC", "TB-CTY", "HĐLĐ", "CV-KT"]))]
            start = below or ly + rng.uniform(6, 12) * pt
            ly = self.write("header", self.left - 8 * pt, left_end, start, lines, **how)
            if rng.random() < 0.35:
                ly = self.write(
                    "header",
                    self.left - 8 * pt,
                    left_end,
                    ly + rng.choice([0, 4]) * pt,
                    "V/v " + self.words(5, 14),
                    **{**how, "scale": how["scale"] * 0.9}
                )
        if rng.random() < 0.85:
            place = rng.choice(["Hà Nội", "Đà Nẵng", "TP. Hồ Chí Minh", "Cần Thơ", "Huế"])
            ry = self.write(
                "header",
                split,
                self.right + 10 * pt,
                below or ry + rng.uniform(6, 12) * pt,
                "%s, ngày %d tháng %d năm %d"
                % (place, rng.randint(1, 28), rng.randint(1, 12), rng.randint(2005, 2026)),
                style="italic",
                **how
            )
        return max(ly, ry) + rng.uniform(0.6, 2) * self.line

    def recipients(self, x0, x1, y):
        """The list of recipients beside the signature: one block."""
        how = dict(scale=0.82, align="left", leading=1.15)
        y = self.write(None, x0, x1, y, "Nơi nhận:", style=self.rng.choice(["", "bold", "bold italic"]), **how)
        head, lines = self.last, ["- %s;" % self.words(2, 5) for _ in range(self.rng.randint(2, 9))]
        y = self.write(None, x0, x1, y, lines, **how)
        self.mark("text", union([head, self.last]))
        return y

    def closing(self, y, seal=None):
        split = (self.left + self.right) / 2
        end = self.recipients(self.left, split, y + 4 * self.pt) if self.rng.random() < 0.7 else y
        return max(end, self.signer(split, self.right, y, seal))

    def fields(self, x0, x1, y, bottom, count=None):
        """Lines of a form: name, colon, dots or a value. A run of them is one block."""
        rng, boxes, dotted = self.rng, [], self.rng.random() < 0.6
        by_hand = dotted and rng.random() < 0.4
        for _ in range(count or rng.randint(3, 9)):
            if bottom - y < 1.5 * self.line:
                break
            name = text = self.words(1, 4) + ": "
            text += "." * rng.randint(20, 120) if dotted else self.words(1, 6)
            font = self.font()
            while font.getlength(text) > x1 - x0:
                text = text[:-4]
            top, y = y, self.write(None, x0, x1, y, text, align="left")
            boxes.append(self.last)
            start = x0 + font.getlength(name)
            if by_hand and self.last[2] - start > 40 * self.pt and rng.random() < 0.85:
                self.handwriting(start, start + (self.last[2] - start) * rng.uniform(0.3, 1), top - 0.1 * self.line)
        if boxes:
            self.mark("text", union(boxes))
        return y + max(0.6, self.gap) * self.line
