#!/usr/bin/env python3
"""Draws the example scan cong-van.png: an official letter as an office scanner gives it.

All names, bodies and numbers are invented. Needs the Debian packages python3-pil,
python3-numpy and fonts-croscore:

    /usr/bin/python3 examples/draw.py
"""
import math
import pathlib

import numpy as np
from PIL import Image, ImageChops, ImageDraw, ImageFilter, ImageFont

DPI = 200
SCALE = 2  # drawn larger, then shrunk: smooth edges
INK = (28, 28, 34)
SEAL_RED = (205, 38, 48)
PEN_BLUE = (38, 58, 150)


def mm(length):
    return length / 25.4 * DPI * SCALE


WIDTH, HEIGHT = round(mm(210)), round(mm(297))
LEFT, RIGHT = mm(30), mm(193)


def font(points, style="Regular"):
    path = f"/usr/share/fonts/truetype/croscore/Tinos-{style}.ttf"
    return ImageFont.truetype(path, round(points / 72 * DPI * SCALE))


class Sheet:
    """A page that is written from top to bottom."""

    def __init__(self):
        self.image = Image.new("RGB", (WIDTH, HEIGHT), "white")
        self.draw = ImageDraw.Draw(self.image)

    def text(self, x, y, text, face, anchor="ls"):
        self.draw.text((x, y), text, INK, face, anchor)

    def rule(self, x0, x1, y, width=0.25):
        self.draw.line((x0, y, x1, y), INK, round(mm(width)))

    def underline(self, center, y, length):
        self.rule(center - length / 2, center + length / 2, y)

    def paragraph(self, y, text, face, indent=mm(12.7), leading=mm(6.4)):
        """Justified; returns the base line below the last one."""
        rows, row, start = [], [], LEFT + indent
        for word in text.split():
            if row and start + face.getlength(" ".join(row + [word])) > RIGHT:
                rows.append((start, row))
                row, start = [], LEFT
            row.append(word)
        for x, words in rows:
            blank = (RIGHT - x - sum(map(face.getlength, words))) / (len(words) - 1)
            for word in words:
                self.text(x, y, word, face)
                x += face.getlength(word) + blank
            y += leading
        self.text(start, y, " ".join(row), face)
        return y + leading


def draw_head(sheet):
    left, right = mm(57), mm(147)
    sheet.text(left, mm(24), "ỦY BAN NHÂN DÂN TỈNH HÀ LÂM", font(12), "ms")
    sheet.text(left, mm(29.5), "SỞ HẠ TẦNG ĐÔ THỊ", font(12, "Bold"), "ms")
    sheet.underline(left, mm(31.5), mm(22))
    sheet.text(right, mm(24), "CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", font(12, "Bold"), "ms")
    sheet.text(right, mm(29.5), "Độc lập - Tự do - Hạnh phúc", font(13, "Bold"), "ms")
    sheet.underline(right, mm(31.5), mm(58))
    sheet.text(left, mm(39.5), "Số: 247/SHTĐT-QLCX", font(13), "ms")
    sheet.text(left, mm(45.5), "V/v rà soát cây xanh đường phố", font(12), "ms")
    sheet.text(left, mm(50.5), "trước mùa mưa bão năm 2024", font(12), "ms")
    sheet.text(right, mm(39.5), "Hà Lâm, ngày 14 tháng 5 năm 2024", font(13, "Italic"), "ms")


TABLE = [
    ("STT", "Địa bàn", "Số cây cần cắt tỉa", "Số cây thay thế", "Kinh phí (đồng)"),
    ("1", "Phường Đông Khê", "186", "12", "248.500.000"),
    ("2", "Phường Bến Sỏi", "142", "7", "176.200.000"),
    ("3", "Xã Suối Ngà", "95", "4", "103.750.000"),
    ("", "Tổng cộng", "423", "23", "528.450.000"),
]


def draw_table(sheet, top):
    columns = [LEFT, LEFT + mm(14), LEFT + mm(60), LEFT + mm(97), LEFT + mm(128), RIGHT]
    height = mm(8)
    for n, row in enumerate(TABLE):
        y = top + n * height
        sheet.rule(columns[0], columns[-1], y)
        face = font(12, "Bold" if n in (0, len(TABLE) - 1) else "Regular")
        for c, text in enumerate(row):
            x0, x1, base = columns[c], columns[c + 1], y + mm(5.5)
            if n == 0 or c in (0, 2, 3):
                sheet.text((x0 + x1) / 2, base, text, face, "ms")
            elif c == 4:
                sheet.text(x1 - mm(2), base, text, face, "rs")
            else:
                sheet.text(x0 + mm(2), base, text, face)
    bottom = top + len(TABLE) * height
    sheet.rule(columns[0], columns[-1], bottom)
    for x in columns:
        sheet.draw.line((x, top, x, bottom), INK, round(mm(0.25)))
    return bottom


def draw_foot(sheet, top):
    sheet.text(LEFT, top, "Nơi nhận:", font(12, "BoldItalic"))
    for n, text in enumerate(["- Như trên;", "- UBND tỉnh (để báo cáo);", "- Giám đốc Sở (để báo cáo);",
                              "- Lưu: VT, QLCX."]):
        sheet.text(LEFT, top + mm(5) * (n + 1), text, font(11))
    center = mm(150)
    sheet.text(center, top, "KT. GIÁM ĐỐC", font(13, "Bold"), "ms")
    sheet.text(center, top + mm(5.6), "PHÓ GIÁM ĐỐC", font(13, "Bold"), "ms")
    sheet.text(center, top + mm(43), "Trần Hữu Khoan", font(13, "Bold"), "ms")
    return center, top + mm(24)


def ring_text(image, text, radius, face, first, last):
    """Letters around the centre, their feet inwards, from one angle to another (degrees, clockwise from the top)."""
    size = image.width
    widths = [face.getlength(c) for c in text]
    done = 0
    for c, width in zip(text, widths):
        angle = first + (last - first) * (done + width / 2) / sum(widths)
        done += width
        letter = Image.new("L", image.size)
        ImageDraw.Draw(letter).text((size / 2, size / 2 - radius), c, 255, face, "mm")
        image.paste(255, mask=letter.rotate(-angle, Image.BICUBIC))


def make_seal():
    size = round(mm(38))
    middle = size / 2
    seal = Image.new("L", (size, size))
    draw = ImageDraw.Draw(seal)
    for radius, width in ((18, 0.7), (16.9, 0.3), (11.2, 0.3)):
        r = mm(radius)
        draw.ellipse((middle - r, middle - r, middle + r, middle + r), outline=255, width=round(mm(width)))
    points = []
    for n in range(10):
        r, angle = (mm(4.2) if n % 2 == 0 else mm(1.6)), math.radians(36 * n)
        points.append((middle + r * math.sin(angle), middle - mm(5.2) - r * math.cos(angle)))
    draw.polygon(points, fill=255)
    draw.text((middle, middle + mm(2)), "SỞ HẠ TẦNG", 255, font(8.5, "Bold"), "mm")
    draw.text((middle, middle + mm(5.8)), "ĐÔ THỊ", 255, font(8.5, "Bold"), "mm")
    ring_text(seal, "ỦY BAN NHÂN DÂN TỈNH HÀ LÂM", mm(14), font(9, "Bold"), -128, 128)
    ring_text(seal, "★", mm(14), ImageFont.truetype("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
                                                    round(mm(3))), 170, 190)
    # A rubber stamp never inks evenly.
    blots = np.random.default_rng(5).normal(0.86, 0.34, (26, 26)).clip(0.3, 1)
    patches = Image.fromarray((blots * 255).astype("uint8")).resize(seal.size, Image.BICUBIC)
    return ImageChops.multiply(seal, patches).rotate(7, Image.BICUBIC)


def stamp(sheet, mask, color, x, y):
    """Translucent ink: what lies below stays visible."""
    layer = Image.new("RGB", sheet.image.size, "white")
    layer.paste(color, (round(x - mask.width / 2), round(y - mask.height / 2)), mask)
    sheet.image = ImageChops.multiply(sheet.image, layer)


def smooth(points, steps=60):
    """A curve through all points (Catmull-Rom)."""
    points = [points[0], *points, points[-1]]
    for a, b, c, d in zip(points, points[1:], points[2:], points[3:]):
        for n in range(steps):
            t = n / steps
            yield tuple(0.5 * (2 * q + (r - p) * t + (2 * p - 5 * q + 4 * r - s) * t**2 +
                               (3 * q - p - 3 * r + s) * t**3) for p, q, r, s in zip(a, b, c, d))


def make_signature():
    mask = Image.new("L", (round(mm(56)), round(mm(26))))
    draw = ImageDraw.Draw(mask)
    strokes = [
        [(4, 10), (9, 5), (16, 4), (22, 6), (17, 9), (12, 15), (9, 21), (7, 19), (12, 14), (19, 12)],
        [(17, 19), (20, 12), (22, 10), (21, 15), (23, 17), (26, 12), (28, 12), (27, 16), (30, 16), (33, 11),
         (34, 14), (36, 16), (40, 8), (43, 3), (42, 9), (39, 17), (43, 14), (47, 13), (52, 11)],
        [(10, 22), (24, 20.5), (41, 19.5), (49, 20.5)],
    ]
    for stroke in strokes:
        path = list(smooth(stroke))
        for n, (x, y) in enumerate(path):
            r = mm(0.2 + 0.13 * math.sin(n / 32) ** 2)  # pressure of the hand
            draw.ellipse((mm(x) - r, mm(y) - r, mm(x) + r, mm(y) + r), fill=255)
    return mask


def scan(image):
    """Slightly askew, with soft edges, a grey margin where the lid stood open, and dust."""
    image = image.rotate(0.7, Image.BICUBIC, fillcolor="white")
    image = image.resize((WIDTH // SCALE, HEIGHT // SCALE), Image.LANCZOS).filter(ImageFilter.GaussianBlur(0.55))
    noise = np.random.default_rng(7)
    pixels = np.asarray(image).astype(np.float32)
    height, width, _ = pixels.shape
    # Ink scatters more than paper, which the scanner turns nearly white.
    darkness = 1 - pixels.min(axis=2, keepdims=True) / 255
    pixels += noise.normal(0, 1, (height, width, 1)) * (1.6 + 15 * darkness)
    shadow = np.exp(-np.arange(width) / 9) * 70
    pixels -= shadow[None, ::-1, None]
    for _ in range(60):
        x, y, dark = noise.integers(5, width - 5), noise.integers(5, height - 5), noise.integers(40, 150)
        pixels[y:y + noise.integers(1, 3), x:x + noise.integers(1, 3)] -= dark
    pixels = pixels * 1.01 - 4  # paper that is not quite white
    return Image.fromarray((pixels.clip(0, 252) // 7 * 7).astype("uint8"))  # few levels: a small file


def main():
    sheet = Sheet()
    draw_head(sheet)
    body = font(14)
    sheet.text(mm(62), mm(62), "Kính gửi:", body)
    sheet.text(mm(84), mm(62), "Ủy ban nhân dân các phường, xã trên địa bàn tỉnh.", body)
    y = sheet.paragraph(mm(72), "Thực hiện Kế hoạch số 58/KH-UBND ngày 22 tháng 4 năm 2024 của Ủy ban nhân dân "
                        "tỉnh về phòng, chống thiên tai, Sở Hạ tầng Đô thị đã kiểm tra hệ thống cây xanh trên các "
                        "tuyến đường chính. Kết quả và kinh phí dự kiến như sau:", body)
    y = draw_table(sheet, y - mm(2))
    y = sheet.paragraph(y + mm(9), "Để bảo đảm an toàn cho người đi đường, Sở đề nghị các địa phương:", body)
    y = sheet.paragraph(y + mm(1), "1. Hoàn thành việc cắt tỉa, chống đỡ cây có nguy cơ gãy đổ trước ngày 15/6/2024; "
                        "ưu tiên khu vực trường học, bệnh viện và chợ.", body)
    y = sheet.paragraph(y + mm(1), "2. Bố trí lực lượng trực 24/24 giờ khi có tin bão, kịp thời dọn cây đổ và báo "
                        "về số điện thoại 0299 3 555 018.", body)
    y = sheet.paragraph(y + mm(1), "3. Gửi báo cáo kết quả về Sở trước ngày 20/6/2024 để tổng hợp, trình Ủy ban "
                        "nhân dân tỉnh.", body)
    y = sheet.paragraph(y + mm(1), "Rất mong các địa phương quan tâm phối hợp thực hiện./.", body)
    x, y = draw_foot(sheet, y + mm(6))
    stamp(sheet, make_signature(), PEN_BLUE, x + mm(5), y)
    stamp(sheet, make_seal(), SEAL_RED, x - mm(15), y + mm(1))
    target = pathlib.Path(__file__).with_name("cong-van.png")
    scan(sheet.image).save(target, dpi=(DPI, DPI), optimize=True)
    print(target, target.stat().st_size)


if __name__ == "__main__":
    main()
