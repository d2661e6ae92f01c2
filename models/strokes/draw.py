"""Draws print under black seals and pen strokes, as photocopies and black-and-white scans show it.

    python3 -m strokes.draw FOLDER [--count N] [--seed N] [--workers N] [--fonts unseen]

Each picture is 256 pixels a side, small letters are 16 high. Beside it, in the lower half of the same file, stands how much
of the ink is print.
"""
import argparse
import glob
import json
import math
import os
import random
from multiprocessing import Process

import cv2
import numpy as np
from PIL import Image, ImageDraw, ImageFont

from lines.draw import copied
from shared.drawing import font_files

SIDE, LETTER, FINE = 256, 16, 2  # strokes are drawn finer, then shrunk
FAMILIES = {
    "Liberation Serif": 8,
    "Tinos": 6,
    "TeX Gyre Termes": 6,
    "FreeSerif": 2,
    "Noto Serif": 1,
    "Liberation Sans": 3,
    "Arimo": 2,
    "Carlito": 2,
    "DejaVu Sans": 1,
    "Roboto": 1,
}
UNSEEN = {"Linux Libertine O": 2, "Gentium Plus": 2, "Open Sans": 1}
TITLES = """TM. ỦY BAN NHÂN DÂN|CHỦ TỊCH|KT. CHỦ TỊCH|PHÓ CHỦ TỊCH|GIÁM ĐỐC|KT. GIÁM ĐỐC|PHÓ GIÁM ĐỐC|HIỆU TRƯỞNG|TRƯỞNG PHÒNG
TL. CHỦ TỊCH|CHÁNH VĂN PHÒNG|THỦ TRƯỞNG ĐƠN VỊ|ĐẠI DIỆN BÊN A|ĐẠI DIỆN BÊN B|KẾ TOÁN TRƯỞNG|NGƯỜI LẬP BIỂU|TUQ. GIÁM ĐỐC
BỘ TRƯỞNG|THỨ TRƯỞNG|TỔNG GIÁM ĐỐC|CHỦ TỌA|THƯ KÝ|BÍ THƯ|VIỆN TRƯỞNG|CỤC TRƯỞNG|PHÓ CỤC TRƯỞNG|CHI CỤC TRƯỞNG""".replace(
    "\n", "|"
).split(
    "|"
)
REMARKS = """(Ký, họ tên)|(Ký, ghi rõ họ tên)|(Ký tên, đóng dấu)|(Ký, đóng dấu)|(Ký, họ tên, đóng dấu)|(Đã ký)
(Ký và ghi rõ họ tên)|(Ký, ghi rõ họ, tên)|(Ký tên)|(Signature, full name)|(Ký điện tử)""".replace("\n", "|").split("|")
FAMILY_NAMES = "Nguyễn Trần Lê Phạm Hoàng Huỳnh Phan Vũ Võ Đặng Bùi Đỗ Hồ Ngô Dương Lý Đinh Trịnh".split()
GIVEN_NAMES = """Văn Thị Đức Minh Quốc Thanh Ngọc Hữu Công Xuân Kim Thu Anh Hùng Dũng Tuấn Hải Sơn Hương Lan Hòa Bình Quang
Thắng Cường Phúc Hạnh Yến Thảo Trang Linh Khánh Long Nam Việt Toàn Tâm Nga Oanh Ước Ý Ất Ngữ Kiệt Giang""".split()


class Drawer:
    def __init__(self, rng, families):
        self.rng, self.families, self.fonts = rng, families, font_files(families)
        self.lines, self.loaded = [], {}
        for name in glob.glob(os.path.join(os.path.dirname(__file__), "../wording/*.txt")):
            self.lines += [line.strip() for line in open(name, encoding="utf-8") if len(line) > 12]

    def font(self, family, style, letter):
        """One whose small letters are about `letter` high."""
        key = family, style, round(2 * letter)
        if key not in self.loaded:
            trial = ImageFont.truetype(self.fonts[family, style], 200, layout_engine=ImageFont.Layout.BASIC)
            top, bottom = trial.getbbox("x", anchor="ls")[1::2]
            self.loaded[key] = ImageFont.truetype(
                self.fonts[family, style], round(200 * letter / (bottom - top)), layout_engine=ImageFont.Layout.BASIC
            )
        return self.loaded[key]

    def name(self):
        rng = self.rng
        return " ".join([rng.choice(FAMILY_NAMES), *rng.sample(GIVEN_NAMES, rng.choice([1, 2, 2, 3]))])

    def print_layer(self):
        """Lines as in a signature block or a paragraph, at times ruled."""
        rng, side = self.rng, SIDE * FINE
        picture = Image.new("L", (side, side))
        pen, letter = ImageDraw.Draw(picture), LETTER * FINE * rng.uniform(0.82, 1.2)
        family = rng.choices(list(self.families), list(self.families.values()))[0]
        block, middle = rng.random() < 0.6, rng.uniform(0.2, 0.8) * side
        gap = rng.uniform(2.3, 3.2) * letter
        y, kind = rng.uniform(-1, 4) * letter, ""
        while y < side + letter:
            if block:
                signed = kind == "title" and rng.random() < 0.6
                kind = "remark" if signed else rng.choices(["title", "name", "small", "empty"], [5, 3, 1, 4])[0]
                text = {"title": rng.choice(TITLES), "name": self.name(), "remark": rng.choice(REMARKS)}.get(kind)
                text = text or rng.choice(self.lines)
                if kind == "title" and rng.random() < 0.2:
                    text = rng.choice(self.lines)[:24].upper()
                if kind == "title" and rng.random() < 0.3:
                    text = text.capitalize()
                style = {"title": "bold", "name": rng.choice(["bold", "bold", ""]), "remark": "italic"}
                style = style.get(kind, rng.choice(["", "italic"]))
                size = letter * (rng.choice([0.8, 0.9, 1]) if kind == "remark" else rng.choice([1, 1, 1, 1.15]))
                font = self.font(family, style, size)
                if kind == "small":
                    text = text[: rng.randint(8, 30)]
                if kind == "empty":
                    y += gap * rng.choice([1, 2, 3])
                    continue
                pen.text((middle + rng.uniform(-0.3, 0.3) * letter, y), text, 255, font, anchor="ms")
                if rng.random() < 0.06:  # underlined
                    half = font.getlength(text) * rng.uniform(0.2, 0.5)
                    pen.line([middle - half, y + 0.5 * letter, middle + half, y + 0.5 * letter], 255, FINE)
            else:
                font = self.font(family, rng.choice(["", "", "", "bold", "italic"]), letter)
                text = rng.choice(self.lines)
                start = rng.choice([rng.uniform(-1, 0.4), -rng.random()]) * font.getlength(text)
                pen.text((max(start, -font.getlength(text) + 3 * letter), y), text, 255, font, anchor="ls")
            y += gap
        if rng.random() < 0.2:  # the grid of a table, or a frame
            width = max(1, round(rng.uniform(0.06, 0.2) * letter))
            for _ in range(rng.randint(1, 5)):
                at, from_, to = rng.randint(0, side), rng.choice([0, rng.randint(0, side)]), side
                pen.line([at, from_, at, to] if rng.random() < 0.5 else [from_, at, to, at], 255, width)
        return np.asarray(picture, np.float32) / 255

    def seal_layer(self, whole=False):
        rng, letter = self.rng, LETTER * FINE
        side = 23 * letter if whole else SIDE * FINE
        r = rng.uniform(6.5, 11) * letter
        picture = Image.new("L", (side, side))
        pen = ImageDraw.Draw(picture)
        angle = rng.uniform(0, 2 * math.pi)
        away = 0 if whole else rng.choice([rng.uniform(0, 1.3), rng.uniform(0.7, 1.1)]) * r
        cx, cy = side / 2 + away * math.cos(angle), side / 2 + away * math.sin(angle)

        def circle(radius, width):
            box = [cx - radius, cy - radius, cx + radius, cy + radius]
            pen.ellipse(box, None, 255, max(1, round(width)))

        circle(r, rng.uniform(0.08, 0.3) * letter)
        if rng.random() < 0.7:
            circle(r * rng.uniform(0.9, 0.95), rng.uniform(0.05, 0.14) * letter)
        inner = rng.uniform(0.55, 0.74)
        if rng.random() < 0.85:
            circle(r * inner, rng.uniform(0.05, 0.16) * letter)
        height = rng.uniform(0.075, 0.14) * r
        font = self.font(rng.choice([f for f in self.families if "Sans" in f or "Arimo" in f]), "bold", height)
        text = rng.choice([rng.choice(self.lines)[:60], "ỦY BAN NHÂN DÂN XÃ " + self.name(), "CÔNG TY TNHH " + self.name()])
        turn, base = rng.uniform(0, 2 * math.pi), (inner + (0.93 - inner) / 2) * r - 0.7 * height
        for text, flip in ((text.upper(), False), (rng.choice(["TỈNH " + self.name(), "M.S.D.N: 0101234567"]).upper(), True)):
            advance, room = rng.uniform(1.1, 1.5) / (base + 0.7 * height), rng.uniform(0.7, 1.3) if flip else rng.uniform(2.5, 4)
            angles = [font.getlength(character) * advance for character in text]
            count = next((n for n in range(len(text)) if sum(angles[:n]) > room), len(text))
            at = turn - sum(angles[:count]) / 2 if not flip else turn + math.pi + sum(angles[:count]) / 2
            for character, angle in zip(text[:count], angles):
                size = int(4 * height)
                tile = Image.new("L", (size, size))
                ImageDraw.Draw(tile).text((size / 2, size / 2 + 0.7 * height), character, 255, font, anchor="ms")
                tile = tile.rotate(math.degrees(-at) + (180 if flip else 0), Image.BILINEAR)
                reach = base + 0.7 * height
                picture.paste(
                    255, (int(cx + reach * math.sin(at) - size / 2), int(cy - reach * math.cos(at) - size / 2)), tile
                )
                at += -angle if flip else angle
        middle = rng.choices(["star", "emblem", "words"], [4, 4, 2])[0]
        if middle == "emblem":
            self.emblem(pen, cx, cy, rng.uniform(0.42, 0.56) * r)
        elif middle == "star":
            self.star(pen, cx, cy, rng.uniform(0.2, 0.5) * r, rng.random() < 0.7)
        else:
            small = self.font("Liberation Sans" if "Liberation Sans" in self.families else "Open Sans", "bold", 1.3 * height)
            for n, line in enumerate((self.name(), self.name().split()[0], self.name())):
                pen.text((cx, cy + (n - 0.7) * 3 * height), line.upper(), 255, small, anchor="ms")
        picture = picture.rotate(rng.gauss(0, 9), Image.BILINEAR, center=(cx, cy))
        mask = np.asarray(picture, np.float32) / 255
        if rng.random() < 0.6:  # stamped unevenly
            noise = np.random.default_rng(rng.getrandbits(32))
            patches = cv2.resize(noise.random((9, 9), np.float32), (side, side), interpolation=cv2.INTER_CUBIC)
            mask = mask * np.clip(rng.uniform(0.3, 1) + patches, 0, 1)
        return mask

    def star(self, pen, cx, cy, radius, filled):
        turn = self.rng.uniform(-0.3, 0.3)
        points = [
            (cx + radius * s * math.sin(k * math.pi / 5 + turn), cy - radius * s * math.cos(k * math.pi / 5 + turn))
            for k, s in enumerate([1, 0.4] * 5)
        ]
        pen.polygon(points, 255 if filled else None, 255)

    def emblem(self, pen, cx, cy, radius):
        """A star in a wreath of many small grains above a ribbon and a wheel, as on the seals of authorities."""
        rng = self.rng
        self.star(pen, cx, cy - 0.3 * radius, rng.uniform(0.25, 0.4) * radius, rng.random() < 0.8)
        for ring in np.linspace(rng.uniform(0.6, 0.75), 1, rng.randint(3, 5)):
            count = rng.randint(24, 44)
            for k in range(count):
                angle = 2 * math.pi * k / count
                if abs(angle - math.pi) > rng.uniform(2.4, 2.8):  # open above the star
                    continue
                x, y = cx + ring * radius * math.sin(angle), cy - ring * radius * math.cos(angle)
                lean, long = angle + rng.choice([-0.7, 0.7]), rng.uniform(0.03, 0.09) * radius
                dx, dy = long * math.cos(lean), long * math.sin(lean)
                pen.line([x - dx, y - dy, x + dx, y + dy], 255, max(1, round(rng.uniform(0.03, 0.07) * radius)))
        wheel, y = 0.28 * radius, cy + 0.5 * radius
        for size in (1, 0.6, 0.25):
            pen.arc([cx - size * wheel, y - size * wheel, cx + size * wheel, y + size * wheel], 180, 360, 255, 2)
        ribbon = [cx - 0.6 * radius, y, cx + 0.6 * radius, y + 0.3 * radius]
        pen.rectangle(ribbon, 255 if rng.random() < 0.5 else None, 255, 2)

    def pen_layer(self):
        """A signature, a word crossed out or a flourish: loops that run on, at times one long stroke."""
        rng, side = self.rng, SIDE * FINE
        layer, letter = np.zeros((side, side), np.uint8), LETTER * FINE
        width, slant = rng.uniform(0.12, 0.45) * letter, rng.uniform(-0.2, 0.9)
        x, y = rng.uniform(-0.2, 0.7) * side, rng.uniform(0.05, 0.95) * side
        rise = rng.uniform(-0.35, 0.25)
        for _ in range(rng.choice([1, 1, 2, 3])):
            kind = rng.choice(["loops", "loops", "points", "stroke"])
            t = np.linspace(0, 1, 240)
            if kind == "loops":
                turns, high = rng.randint(2, 9), rng.uniform(0.8, 5) * letter
                long = rng.uniform(3, 16) * letter
                swell = 1 + 0.8 * np.sin(2 * math.pi * (rng.random() + t * rng.uniform(0.3, 2.5)))
                phase = 2 * math.pi * turns * (t + 0.05 * np.sin(9 * t + rng.random()))
                ys = high * swell * np.sin(phase)
                xs = long * t + rng.uniform(0.2, 1) * high * np.cos(phase) - slant * ys
            else:
                count = rng.randint(5, 11) if kind == "points" else rng.randint(3, 4)
                wide, high = rng.uniform(4, 17) * letter, rng.uniform(1, 8 if kind == "points" else 2) * letter
                knots = np.array([[rng.random() * wide, rng.uniform(-1, 1) * high] for _ in range(count)])
                if kind == "stroke" or rng.random() < 0.5:
                    knots = knots[np.argsort(knots[:, 0])]
                at = np.linspace(0, 1, count)
                smooth = lambda v: cv2.GaussianBlur(np.interp(t, at, v)[None], (0, 0), 240 / count / 3)[0]
                xs, ys = smooth(knots[:, 0]), smooth(knots[:, 1])
            points = np.stack([x + xs, y + ys + rise * xs], 1)
            speed = np.hypot(*np.diff(points, axis=0).T)
            pressed = cv2.GaussianBlur(1.25 - 0.6 * speed[None] / (speed.max() + 1e-6), (0, 0), 6)[0]
            for a, b, press in zip(points, points[1:], pressed):
                cv2.line(
                    layer,
                    (int(a[0] * 8), int(a[1] * 8)),
                    (int(b[0] * 8), int(b[1] * 8)),
                    255,
                    max(1, round(width * press)),
                    cv2.LINE_AA,
                    3,
                )
            x, y = x + rng.uniform(-2, 5) * letter, y + rng.uniform(-2, 3) * letter
        return layer.astype(np.float32) / 255

    def figure_layer(self):
        """What else has thin round strokes: circles and lines of a drawing."""
        rng, side = self.rng, SIDE * FINE
        layer, width = np.zeros((side, side), np.uint8), rng.randint(1, 5)
        for _ in range(rng.randint(1, 4)):
            a, b = ([rng.randint(0, side) for _ in "xy"] for _ in "ab")
            if rng.random() < 0.5:
                cv2.ellipse(layer, a, (rng.randint(40, 260), rng.randint(40, 260)), 0, 0, 360, 255, width, cv2.LINE_AA)
            else:
                cv2.line(layer, a, b, 255, width, cv2.LINE_AA)
        return layer.astype(np.float32) / 255

    def sample(self):
        """The picture, and the share of its ink that is print."""
        rng = self.rng
        printed, strokes = self.print_layer(), np.zeros((SIDE * FINE,) * 2, np.float32)
        kind = rng.choices(["seal", "seal and pen", "pen", "figure", "none"], [5, 4, 5, 0.6, 0.6])[0]
        if "seal" in kind:
            strokes = self.seal_layer() * np.float32(rng.choice([1, 1, rng.uniform(0.45, 1)]))
        if "pen" in kind:
            strokes = np.maximum(strokes, self.pen_layer() * np.float32(rng.choice([1, 1, rng.uniform(0.5, 1)])))
        if kind == "figure":
            strokes = self.figure_layer()
        noise = np.random.default_rng(rng.getrandbits(32))
        fine = rng.uniform(0.5, 1.1) * FINE  # of the scan: at 150 dpi letters are 12 pixels high
        turn = cv2.getRotationMatrix2D((SIDE * FINE / 2,) * 2, rng.gauss(0, 0.4), 1)
        scan = round(SIDE * fine)
        turn[:] *= scan / SIDE / FINE
        layers = [cv2.warpAffine(cv2.blur(layer, (2, 2)), turn, (scan, scan)) for layer in (printed, strokes)]
        blur = rng.uniform(0.3, 0.9)
        both = 1 - (1 - layers[0]) * (1 - layers[1])
        if rng.random() < 0.5:
            capital = 1.45 * LETTER * fine
            grey = copied(rng, noise, (255 * (1 - both)).astype(np.uint8), capital)
            return self.shrunk(grey, layers, capital / 60)
        both, grain = cv2.GaussianBlur(both, (0, 0), blur), rng.choice([0, 0, 0.02, 0.06])
        if grain:
            both += grain * noise.standard_normal(both.shape, np.float32)
        gain = 1.0
        if rng.random() < 0.45:  # black and white
            both = (both > rng.uniform(0.25, 0.6)).astype(np.float32)
        elif rng.random() < 0.6:  # a copy of strong contrast
            low, high = rng.uniform(0, 0.25), rng.uniform(0.5, 1)
            both = ((both - low) / (high - low)).clip(0, 1)
        else:
            gain = rng.uniform(0.6, 1)
        return self.shrunk(255 * (1 - gain * both), layers, blur)

    def shrunk(self, grey, layers, blur):
        """The picture above the share of its ink that is print, both at the size for the network."""
        # Text and strokes were spread alike, so that their shares hold at the rims too.
        spread = [cv2.GaussianBlur(layer, (0, 0), blur + 0.4) for layer in layers]
        share = (spread[0] / np.maximum(np.maximum(*spread), 0.02)).clip(0, 1)
        share[layers[0] > 0.5] = 1
        way = cv2.INTER_LINEAR if len(grey) < SIDE else cv2.INTER_AREA
        both = [cv2.resize(picture.astype(np.float32), (SIDE, SIDE), interpolation=way) for picture in (grey, 255 * share)]
        return np.concatenate(both).clip(0, 255).astype(np.uint8)


def draw(folder, count, seed, families):
    cv2.setNumThreads(1)
    drawer = Drawer(random.Random(seed), families)
    with open(os.path.join(folder, "%d.jsonl" % seed), "w") as index:
        for n in range(count):
            name = "%d-%d.png" % (seed, n)
            cv2.imwrite(os.path.join(folder, name), drawer.sample())
            index.write(json.dumps({"file": name}) + "\n")
            index.flush()


def main():
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    parser.add_argument("folder")
    parser.add_argument("--count", type=int, default=8000)
    parser.add_argument("--seed", type=int, default=1)
    parser.add_argument("--workers", type=int, default=2)
    parser.add_argument("--fonts", choices=["unseen"])
    options = parser.parse_args()
    os.makedirs(options.folder, exist_ok=True)
    families = UNSEEN if options.fonts else FAMILIES
    share = options.count // options.workers
    for n in range(options.workers):
        Process(target=draw, args=(options.folder, share, options.seed * 100 + n, families)).start()


if __name__ == "__main__":
    main()
