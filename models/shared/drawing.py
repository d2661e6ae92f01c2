"""Drawing on a page: text, made-up pictures, seals and signatures, with the boxes of what was drawn."""
import functools
import math
import subprocess

import cv2
import numpy as np
from PIL import Image, ImageDraw, ImageFont

CLASSES = (
    "paragraph_title image text number abstract content figure_title formula table table_title reference "
    "doc_title footnote header algorithm footer seal chart_title chart formula_number header_image "
    "footer_image aside_text"
).split()
SIDE = 480  # of the picture that the detector sees

FAMILIES = {  # family: weight
    "Liberation Serif": 12,
    "Liberation Sans": 5,
    "Linux Biolinum O": 2,
    "Noto Sans": 2,
    "Noto Serif": 1,
    "Roboto": 2,
    "FreeSerif": 2,
    "DejaVu Sans": 1,
    "DejaVu Serif": 1,
    "Inter": 1,
    "Charis SIL": 1,
    "Cantarell": 1,
}
HELDOUT_FAMILIES = {"Gentium Plus": 2, "Lato": 1, "Linux Libertine O": 2, "FreeSans": 1, "Liberation Serif": 1}

WORDS = """căn cứ luật tổ chức chính quyền địa phương ngày tháng năm theo đề nghị của giám đốc sở nội vụ về việc ban hành
quy định chức năng nhiệm vụ quyền hạn cơ cấu và các đơn vị trực thuộc chịu trách nhiệm thi hành quyết định này kể từ ký
công ty cổ phần xây dựng thương mại dịch hợp đồng bên mua bán giá trị thanh toán bằng chuyển khoản trong vòng làm kết quả
kinh doanh quý doanh thu lợi nhuận chi phí tăng giảm so với cùng kỳ được đánh báo cáo tình hình thực hiện kế hoạch phát
triển kinh tế xã hội nông thôn mới đầu tư dự án hạ tầng giao thông giáo dục đào tạo học sinh trường trung phổ thông môn
toán lớp thời gian phút không kể đề bài tính tìm số nguyên dương hàm phương trình nghiên cứu khoa dữ liệu mô hình phân tích
người lao động bảo hiểm y tế hồ sơ thủ tục hành chính tiếp nhận giải quyết trả lời văn bản kèm phụ lục danh sách họ tên
địa chỉ điện thoại mã thuế tài sản ngân hàng nhà nước Việt Nam Hà Nội Đà Nẵng Cần Thơ Huế một hai ba bốn mười trăm nghìn
để là có cho khi nếu thì những đã sẽ đang cần phải bởi như sau trên dưới trước qua tại từ đến cũng rất nhiều ít""".split()
ENGLISH = """the of and report system data layout office page annual results for each model with between value method we show
that table process company service contract agreement party shall be payment delivery date under this article section""".split()


@functools.cache
def font_file(family, style):
    pattern = family + ":" + (":".join(style.split()) or "regular")
    return subprocess.check_output(["fc-match", "-f", "%{file}", pattern], text=True)


def font_files(families):
    """The file of every family and style."""
    return {(family, style): font_file(family, style) for family in families for style in ("", "bold", "italic", "bold italic")}


class Fonts:
    """Fonts by family, style and size, and the widths of words."""

    def __init__(self, families):
        self.weights, self.files = families, font_files(families)
        self.loaded, self.widths = {}, {}

    def get(self, family, style, size):
        key = (family, style, max(5, round(size)))
        if key not in self.loaded:
            self.loaded[key] = ImageFont.truetype(
                self.files[family, style], key[2], layout_engine=ImageFont.Layout.BASIC
            )
            self.widths[self.loaded[key]] = {}
        return self.loaded[key]

    def width(self, font, word):
        known = self.widths[font]
        if word not in known:
            known[word] = font.getlength(word)
        return known[word]


def union(boxes):
    return [min(b[0] for b in boxes), min(b[1] for b in boxes), max(b[2] for b in boxes), max(b[3] for b in boxes)]


class Page:
    """A page being drawn. `pt` is one point in pixels; the text methods return the y below what they wrote."""

    seals_removed = False  # red ones, as the preparation of a page does it

    def __init__(self, rng, fonts, width_pt=595, height_pt=842):
        self.rng, self.fonts = rng, fonts
        self.pt = rng.uniform(1.25, 1.9) * 595 / max(min(width_pt, height_pt), 420)
        self.width, self.height = round(width_pt * self.pt), round(height_pt * self.pt)
        paper = (255, 255, 255) if rng.random() < 0.8 else tuple(rng.randint(235, 255) for _ in range(3))
        self.image = Image.new("RGB", (self.width, self.height), paper)
        self.draw = ImageDraw.Draw(self.image)
        self.boxes = []
        self.family = self.pick(fonts.weights)
        self.title_family = self.family if rng.random() < 0.75 else self.pick(fonts.weights)
        self.size = rng.choice([9, 10, 11, 11, 12, 12, 13, 13, 14])
        self.leading = rng.choice([1.12, 1.15, 1.2, 1.3, 1.4, 1.5, 1.7])
        self.gap = rng.choice([0, 0.15, 0.3, 0.5, 0.5, 0.8, 1])  # between paragraphs, in lines
        self.indent = rng.choice([0, 0, 20, 28, 36])
        if self.gap < 0.3 and not self.indent:
            self.indent = 20
        self.align = rng.choice(["justify", "justify", "left"])
        self.ink = rng.choice([(0, 0, 0)] * 5 + [(40, 40, 40), (70, 70, 75), (20, 30, 90)])
        self.accent = rng.choice([self.ink] * 4 + [(160, 20, 20), (20, 60, 150), (0, 100, 80), (110, 60, 0)])
        self.english = rng.random() < 0.12
        self.left = rng.uniform(35, 100) * self.pt
        self.right = self.width - rng.uniform(30, 70) * self.pt
        self.top, self.bottom = rng.uniform(35, 75) * self.pt, self.height - rng.uniform(40, 80) * self.pt
        self.counter = rng.randint(1, 9)

    def pick(self, weights):
        return self.rng.choices(list(weights), list(weights.values()))[0]

    def mark(self, label, box):
        if box[2] - box[0] > 2 and box[3] - box[1] > 2:
            self.boxes.append([CLASSES.index(label), *box])

    @property
    def line(self):
        return self.size * self.pt * self.leading

    # Text

    def put(self, at, text, ink, font):
        """Draws a line whose baseline lies .9 of the font's size below `at`, whatever room the font asks for."""
        self.draw.text((at[0], at[1] + 0.9 * font.size), text, ink, font, anchor="ls")

    def words(self, low, high=None):
        rng = self.rng
        out = rng.choices(ENGLISH if self.english else WORDS, k=rng.randint(low, high or low))
        for i in range(0, len(out), 12):
            if rng.random() < 0.5:
                out[min(i + rng.randint(0, 11), len(out) - 1)] = rng.choice(
                    [
                        str(rng.randint(1, 2030)),
                        "%d,%d%%" % (rng.randint(1, 99), rng.randint(0, 9)),
                        "(%s)" % rng.choice("abcd"),
                        "%d/%d/%d" % (rng.randint(1, 28), rng.randint(1, 12), rng.randint(2001, 2026)),
                        "UBND",
                        "Điều",
                        "TP.",
                    ]
                )
        for i in range(rng.randint(6, 16), len(out) - 1, 14):
            out[i] += rng.choice([",", ",", ".", ";"])
        out[0] = out[0][:1].upper() + out[0][1:]
        return " ".join(out)

    def font(self, scale=1.0, style="", family=None):
        return self.fonts.get(family or self.family, style, self.size * self.pt * scale)

    def write(
        self,
        label,
        x0,
        x1,
        y,
        text,
        scale=1.0,
        style="",
        align=None,
        indent=0.0,
        hanging=0.0,
        leading=None,
        limit=None,
        ink=None,
        family=None,
        lead=0,
    ):
        """Wraps `text` (a string, or a list of strings for forced lines) between x0 and x1; marks the ink's box.

        The first `lead` words are bold."""
        font, bold = self.font(scale, style, family), self.font(scale, "bold", family)
        align, pitch, space = align or self.align, font.size * (leading or self.leading), self.fonts.width(font, " ")
        rows = []
        for part in [text] if isinstance(text, str) else text:
            row, used = [], indent * self.pt
            for n, word in enumerate(part.split()):
                w = self.fonts.width(bold if n < lead else font, word)
                if row and used + w > x1 - x0:
                    rows.append((row, used - space, False))
                    row, used = [], hanging * self.pt
                row.append((word, w))
                used += w + space
            rows.append((row, used - space, True))
        if limit is not None:
            rows = rows[: max(1, int((limit - y) / pitch))]
        boxes, ink = [], ink or self.ink
        for n, (row, used, last) in enumerate(rows):
            start = (indent if n == 0 else hanging) * self.pt
            x, step = x0 + start, space
            if align == "justify" and not last and len(row) > 1:
                step += (x1 - x0 - used) / (len(row) - 1)
            elif align == "center":
                x = x0 + (x1 - x0 - used) / 2
            elif align == "right":
                x = x1 - used
            first = x
            if step == space and not (n == 0 and lead):
                joined = " ".join(w for w, _ in row)
                self.put((x, y), joined, ink, font)
                x += used - start + space
            else:
                for place, (word, w) in enumerate(row):
                    self.put((x, y), word, ink, bold if n == 0 and place < lead else font)
                    x += w + step
            top, low = -0.76 * font.size, 0.21 * font.size
            if len(row) < 4:  # short rows may lack tall letters or tails
                top, low = font.getbbox(" ".join(w for w, _ in row), anchor="ls")[1::2]
            boxes.append([first, y + 0.9 * font.size + top, x - step, y + 0.9 * font.size + low])
            y += pitch
        self.last = union(boxes)
        if label:
            self.mark(label, self.last)
        return y

    def vertical(self, text):
        """A line that runs up the left margin."""
        font = self.font(0.8)
        strip = Image.new("L", (int(font.getlength(text)) + 4, int(font.size * 1.4)))
        ImageDraw.Draw(strip).text((2, 0), text, 255, font)
        strip = strip.rotate(90, expand=True)
        if strip.height < self.height * 0.8 and self.left > 30 * self.pt:
            self.mark(
                "aside_text",
                self.blend(np.asarray(strip, np.float32) / 255, 10 * self.pt, self.height * 0.2, (90, 90, 90)),
            )

    # Pictures

    def paste_photo(self, box):
        """A made-up photograph: smooth colour noise, a horizon and a few soft shapes."""
        rng, noise = self.rng, np.random.default_rng(self.rng.getrandbits(32))
        w, h = max(8, int(box[2] - box[0])), max(8, int(box[3] - box[1]))
        small = noise.integers(0, 255, (rng.randint(2, 9), rng.randint(2, 9), 3)).astype(np.uint8)
        photo = cv2.resize(small, (160, 120), interpolation=cv2.INTER_CUBIC)
        if rng.random() < 0.6:
            photo[rng.randint(40, 90) :] = photo[rng.randint(40, 90) :][:1] // 2 + noise.integers(0, 60, 3).astype(
                np.uint8
            )
        for _ in range(rng.randint(0, 14)):
            colour, at = tuple(int(v) for v in noise.integers(0, 255, 3)), (rng.randint(0, 160), rng.randint(0, 120))
            if rng.random() < 0.5:
                cv2.ellipse(
                    photo, at, (rng.randint(3, 40), rng.randint(3, 40)), rng.randint(0, 180), 0, 360, colour, -1
                )
            else:
                cv2.rectangle(photo, at, (at[0] + rng.randint(4, 60), at[1] + rng.randint(4, 60)), colour, -1)
        photo = cv2.GaussianBlur(photo, (0, 0), rng.uniform(0.4, 2))
        photo = cv2.resize(photo, (w, h)).astype(np.int16) + noise.integers(-14, 15, (h, w, 1))
        colour = rng.choice([0, 0.2, 0.4, 0.7, 1])
        photo = photo * colour + photo.mean(2, keepdims=True) * (1 - colour)
        self.image.paste(Image.fromarray(photo.clip(0, 255).astype(np.uint8)), (int(box[0]), int(box[1])))

    def paste_diagram(self, box):
        """Boxes with words, joined by lines."""
        rng, font = self.rng, self.font(0.7)
        columns, rows, spots = rng.randint(2, 4), rng.randint(2, 4), []
        w, h = (box[2] - box[0]) / columns, (box[3] - box[1]) / rows
        fill = rng.choice([None, (230, 240, 250), (250, 240, 220)])
        for r in range(rows):
            for c in range(columns):
                if rng.random() < 0.75 or not spots:
                    cx, cy = box[0] + (c + 0.5) * w, box[1] + (r + 0.5) * h
                    if spots:
                        self.draw.line([*spots[-1], cx, cy], self.ink, max(1, round(self.pt * 0.6)))
                    spots.append((cx, cy))
        for cx, cy in spots:
            shape = [cx - w * 0.38, cy - h * 0.3, cx + w * 0.38, cy + h * 0.3]
            (self.draw.ellipse if rng.random() < 0.2 else self.draw.rectangle)(shape, fill or (255, 255, 255), self.ink)
            self.put(
                (cx - w * 0.3, cy - font.size / 2), self.words(1, 2)[: int(w * 0.6 / font.size * 2)], self.ink, font
            )
        return [
            min(x for x, _ in spots) - w * 0.38,
            min(s for _, s in spots) - h * 0.3,
            max(x for x, _ in spots) + w * 0.38,
            max(s for _, s in spots) + h * 0.3,
        ]

    def paste_drawing(self, box):
        """A figure of lines: circles, polygons and letters, as in geometry tasks."""
        rng, points = self.rng, []
        w, h, pen = box[2] - box[0], box[3] - box[1], max(1, round(self.pt * 0.7))
        for _ in range(rng.randint(3, 7)):
            points.append((box[0] + rng.random() * w, box[1] + rng.random() * h))
        if rng.random() < 0.5:
            r = min(w, h) / 2
            self.draw.ellipse([box[0] + w / 2 - r, box[1], box[0] + w / 2 + r, box[1] + 2 * r], None, self.ink, pen)
            points += [(box[0] + w / 2 - r, box[1]), (box[0] + w / 2 + r, box[1] + 2 * r)]
        else:
            points += [(box[0], box[3]), (box[2], box[3]), (box[0] + w * rng.random(), box[1])]
            self.draw.polygon(points[-3:], None, self.ink)
        for a, b in zip(points, points[1:]):
            if rng.random() < 0.6:
                self.draw.line([*a, *b], self.ink, pen)
        for p in points[:5]:
            self.put(p, rng.choice("ABCDHIMNOSxy"), self.ink, self.font(0.8, "italic"))
        xs, ys, f = [p[0] for p in points], [p[1] for p in points], self.size * self.pt * 0.8
        return [min(xs), min(ys), max(max(xs), max(xs[:5]) + f), max(max(ys), max(ys[:5]) + f)]

    def paste_code(self, box):
        """A QR code or a bar code."""
        n, noise = 25, np.random.default_rng(self.rng.getrandbits(32))
        bits = noise.integers(0, 2, (n, n))
        for a, b in ((0, 0), (0, n - 7), (n - 7, 0)):
            bits[a : a + 7, b : b + 7] = 0
            bits[a + 1 : a + 6, b + 1 : b + 6] = 1
            bits[a + 2 : a + 5, b + 2 : b + 5] = 0
        if box[2] - box[0] > 1.6 * (box[3] - box[1]):
            bits = np.repeat(noise.integers(0, 2, (1, 60)), 2, 0)
        size = int(box[2] - box[0]), int(box[3] - box[1])
        code = Image.fromarray((bits * 255).astype(np.uint8)).resize(size, Image.NEAREST)
        self.image.paste(code.convert("RGB"), (int(box[0]), int(box[1])))

    def paste_chart(self, box):
        rng, pt = self.rng, self.pt
        x0, y0, x1, y1 = box
        font = self.font(0.65)
        colours = [tuple(rng.randint(30, 220) for _ in range(3)) for _ in range(6)]
        if rng.random() < 0.25:
            colours = [(g, g, g) for g in (40, 90, 130, 170, 200, 225)]
        if rng.random() < 0.4:
            self.draw.rectangle([x0, y0, x1, y1], None, (160, 160, 160))
        if rng.random() < 0.4:
            self.write(None, x0, x1, y0 + 3 * pt, self.words(2, 6), scale=0.8, style="bold", align="center")
            y0 += 1.6 * self.line
        kind, legend = rng.choice(["bar", "bar", "line", "pie", "hbar", "scatter"]), rng.random() < 0.6
        if legend:
            for n in range(rng.randint(2, 4)):
                lx, ly = x0 + 20 * pt + n * 70 * pt, y1 - 10 * pt
                if kind == "pie":
                    lx, ly = x1 - 62 * pt, y0 + (n + 1) * 12 * pt
                if lx + 50 * pt < x1:
                    self.draw.rectangle([lx, ly, lx + 6 * pt, ly + 6 * pt], colours[n])
                    self.put((lx + 9 * pt, ly - 2 * pt), self.words(1, 2)[:10], self.ink, font)
            y1 -= 0 if kind == "pie" else 14 * pt
        if kind == "pie":
            r, start = min(x1 - x0 - (70 * pt if legend else 0), y1 - y0) * 0.45, rng.uniform(0, 360)
            cx, cy = x0 + 8 * pt + r, (y0 + y1) / 2
            shares = [rng.uniform(0.3, 1) for _ in range(rng.randint(2, 6))]
            for n, share in enumerate(shares):
                end = start + 360 * share / sum(shares)
                self.draw.pieslice([cx - r, cy - r, cx + r, cy + r], start, end, colours[n], (255, 255, 255))
                start = end
            return
        x0, y1, y0, x1 = x0 + 24 * pt, y1 - 14 * pt, y0 + 8 * pt, x1 - 8 * pt
        steps, ticks = rng.randint(3, 12), rng.randint(3, 6)
        for t in range(ticks + 1):
            ty = y1 - (y1 - y0) * t / ticks
            if rng.random() < 0.9:
                self.draw.line([x0, ty, x1, ty], (210, 210, 210))
            self.put((x0 - 20 * pt, ty - font.size * 0.6), str(t * 20), self.ink, font)
        self.draw.line([x0, y0, x0, y1, x1, y1], self.ink, max(1, round(pt * 0.7)))
        series, pitch = rng.randint(1, 3), (x1 - x0) / steps
        for n in range(steps):
            self.put(
                (x0 + (n + 0.2) * pitch, y1 + 2 * pt), str(2010 + n) if pitch > 26 * pt else str(n), self.ink, font
            )
        if kind == "bar":
            for n in range(steps):
                for s in range(series):
                    w = pitch * 0.7 / series
                    bx = x0 + (n + 0.15) * pitch + s * w
                    self.draw.rectangle([bx, y1 - rng.uniform(0.05, 0.95) * (y1 - y0), bx + w, y1], colours[s])
        elif kind == "hbar":
            w = (y1 - y0) / steps
            for n in range(steps):
                self.draw.rectangle(
                    [x0, y0 + (n + 0.2) * w, x0 + rng.uniform(0.1, 0.95) * (x1 - x0), y0 + (n + 0.8) * w], colours[0]
                )
        else:
            for s in range(series):
                count = steps * (4 if kind == "scatter" else 1)
                points = [(x0 + (n + 0.5) * pitch, y1 - rng.uniform(0.1, 0.95) * (y1 - y0)) for n in range(count)]
                points = [p for p in points if p[0] < x1] or [(x0, y0)]
                if kind == "line":
                    self.draw.line(points, colours[s], max(1, round(pt * 1.2)))
                for px, py in points:
                    self.draw.ellipse([px - 1.6 * pt, py - 1.6 * pt, px + 1.6 * pt, py + 1.6 * pt], colours[s])

    def picture(self, label, box, kind=None):
        kind = kind or self.rng.choice(["photo", "photo", "photo", "diagram", "drawing"])
        if label == "chart":
            self.paste_chart(box)
        else:
            box = getattr(self, "paste_" + kind)(box) or box
        self.mark(label, box)
        return box

    # Seals and signatures

    def blend(self, mask, x, y, colour):
        """Lays ink of `colour` over the page where `mask` (0 to 1) is set, as stamps and pens do.

        What lies beyond the page is lost; the box is that of the rest."""
        x, y = int(x), int(y)
        mask = mask[max(0, -y) : max(0, self.height - y), max(0, -x) : max(0, self.width - x)]
        x, y, h, w = max(x, 0), max(y, 0), *mask.shape
        if (mask > 0.25).sum() < 9:
            return [x, y, x, y]
        part = np.asarray(self.image.crop((x, y, x + w, y + h)), np.float32)
        inked = part * (1 - mask[..., None] * (1 - np.array(colour, np.float32) / 255))
        self.image.paste(Image.fromarray(inked.astype(np.uint8)), (x, y))
        ys, xs = np.where(mask > 0.25)
        return [x + xs.min(), y + ys.min(), x + xs.max() + 1, y + ys.max() + 1]

    def seal(self, cx, cy):
        """A round organisation seal, or a boxed stamp such as the one for incoming mail."""
        rng, pt = self.rng, self.pt
        colour = rng.choice([(225, 30, 40), (200, 20, 60), (235, 60, 60), (215, 40, 90), (50, 70, 190)])
        r = round(rng.uniform(42, 58) * pt)
        families = [f for f in ("Liberation Sans", self.family) if (f, "bold") in self.fonts.files]
        font = self.fonts.get(rng.choice(families), "bold", r * 0.17)
        if rng.random() < 0.85:
            ring = Image.new(
                "L", (round(2 * math.pi * r * 0.84), r)
            )  # unrolled: x is the angle, y the distance from the centre
            pen = ImageDraw.Draw(ring)
            text, at = self.words(9, 14).upper() + " *", 0
            for letter in text:
                if at > ring.width - font.size:
                    break
                pen.text((at, r * 0.1), letter, 255, font)
                at += font.getlength(letter) * 1.08
            flat = np.asarray(ring.transpose(Image.FLIP_TOP_BOTTOM)).copy()
            for radius, width in ((0.97, 0.035), (rng.uniform(0.68, 0.74), 0.02)):
                flat[int(radius * r - width * r) : int(radius * r) + 1] = 255
            mask = cv2.warpPolar(
                np.ascontiguousarray(flat.T), (2 * r, 2 * r), (r, r), r, cv2.WARP_INVERSE_MAP | cv2.WARP_FILL_OUTLIERS
            )
            inner = Image.fromarray(mask)
            pen = ImageDraw.Draw(inner)
            if rng.random() < 0.4:
                star = [
                    (r + r * q * math.sin(k * math.pi / 5), r - r * q * math.cos(k * math.pi / 5))
                    for k, q in enumerate([0.4, 0.16] * 5)
                ]
                pen.polygon(star, 255)
            else:
                for n in range(rng.randint(1, 3)):
                    word = self.words(2)[:10].upper()
                    pen.text((r - font.getlength(word) * 0.5, r * (0.75 + 0.22 * n)), word, 255, font)
        else:
            inner = Image.new("L", (round(2 * r * rng.uniform(1, 1.5)), round(r * rng.uniform(0.7, 1.3))))
            pen = ImageDraw.Draw(inner)
            pen.rectangle([1, 1, inner.width - 2, inner.height - 2], None, 255, max(1, r // 30))
            for n in range(int(inner.height / font.size / 1.4)):
                pen.text(
                    (font.size * 0.5, font.size * (0.3 + 1.4 * n)),
                    self.words(2, 3).upper() if n == 0 else self.words(1) + " ......",
                    255,
                    font,
                )
        mask = np.asarray(inner.rotate(rng.gauss(0, 9), Image.BILINEAR, expand=True), np.float32) / 255
        patches = cv2.resize(
            np.random.default_rng(rng.getrandbits(32)).random((7, 7), np.float32),
            mask.shape[::-1],
            interpolation=cv2.INTER_CUBIC,
        )
        mask = mask * np.clip(rng.uniform(0.5, 1) + patches * 0.5, 0.2, 1)
        x, y = cx - mask.shape[1] / 2, cy - mask.shape[0] / 2
        if self.seals_removed and colour[0] > 100:
            if rng.random() < 0.3:  # a little of it is left
                self.blend(mask, x, y, (rng.randint(205, 245),) * 3)
            return
        self.mark("seal", self.blend(mask, x, y, colour))

    def handwriting(self, x0, x1, y):
        """A few words by pen on the line whose top is at y; returns their box."""
        rng, size = self.rng, self.size * self.pt
        count = max(2, int((x1 - x0) / size * 4))  # strokes
        xs, ys, at = [], [], 0.5 * size
        mask, width = np.zeros((int(1.9 * size) + 2, max(8, int(x1 - x0))), np.uint8), max(1, round(0.7 * self.pt))
        for _ in range(count):
            xs.append(at + rng.uniform(-0.12, 0.12) * size)
            ys.append(rng.choices([0.25, 0.8, 1.25, 1.6], [1.5, 5, 5, 1])[0] * size + rng.uniform(-0.1, 0.1) * size)
            at += rng.uniform(0.16, 0.34) * size
            if rng.random() < 0.13 or at > mask.shape[1] - 0.4 * size:
                line = np.stack([xs, ys], 1)
                line = np.stack([np.convolve(np.repeat(v, 4), np.ones(5) / 5, "valid") for v in line.T], 1)
                cv2.polylines(mask, [line.astype(np.int32)], False, 255, width, cv2.LINE_AA)
                xs, ys, at = [], [], at + rng.uniform(0.3, 0.6) * size
            if at > mask.shape[1] - 0.4 * size:
                break
        return self.blend(mask / 255, x0, y - 0.5 * size, rng.choice([(20, 40, 170), (30, 40, 120), (30, 30, 40)]))

    def signature(self, cx, cy, scale=1.0):
        """Narrow loops, at times with a long stroke through them or out to the side."""
        rng, pt, count = self.rng, self.pt * scale, self.rng.randint(7, 14)
        w, h = int(rng.uniform(50, 150) * pt), int(rng.uniform(22, 75) * pt)
        xs = [0.1 + 0.5 * n / count + rng.uniform(-0.12, 0.12) for n in range(count)]
        ys = [rng.uniform(0.15, 0.85) for _ in xs]
        if rng.random() < 0.4:
            xs, ys = [rng.uniform(0, 0.3)] + xs, [rng.choice([0.02, 0.98])] + ys
        end = rng.choice([0.3, 0.5, rng.uniform(0, 1)])
        xs, ys = xs + [0.8, 0.99], ys + [end + rng.uniform(-0.15, 0.15), end]
        knots, t = np.linspace(0, 1, len(xs)), np.linspace(0, 1, 200)
        line = [np.convolve(np.interp(t, knots, v), np.ones(9) / 9, "valid") for v in (xs, ys)]
        mask = np.zeros((h, w), np.uint8)
        pen = max(1, round(rng.uniform(0.6, 1.6) * pt))
        cv2.polylines(mask, [np.stack([line[0] * w, line[1] * h], 1).astype(np.int32)], False, 255, pen, cv2.LINE_AA)
        ink = rng.choice([(20, 40, 170), (30, 30, 60), (40, 80, 200), (40, 40, 40)])
        self.mark("image", self.blend(mask / 255, cx - w / 2, cy - h / 2, ink))
