#!/usr/bin/env python3
"""Trains the small network that tells which way up a letter stands.

    tools/train_upright_letters.py src/preprocess/upright_letters.inc

Draws pages of Vietnamese words, capitals and numbers in many fonts, takes single letters with
what stands around them, and learns one score for each: high when the letter is upright. The
program turns every letter of a page four ways and adds the scores up. The way that letters are
found and cut out follows src/preprocess/page_rotation.cpp: keep them alike.

Takes some minutes. Needs python3-gi, python3-gi-cairo, gir1.2-pango-1.0 and python3-opencv.
"""
import random
import sys

import cairo
import cv2
import gi
import numpy as np

gi.require_version("Pango", "1.0")
gi.require_version("PangoCairo", "1.0")
from gi.repository import Pango, PangoCairo

SIDE, HIDDEN, REACH = 20, 16, 1.8  # pixels of a cut-out, units, cut-out over letter size
FONTS = ["Liberation Serif", "Liberation Sans", "TeX Gyre Termes", "TeX Gyre Heros", "Noto Serif", "Noto Sans",
         "DejaVu Serif", "DejaVu Sans", "Carlito", "Open Sans", "Roboto", "FreeSerif", "Charis SIL"]
WORDS = """cộng hòa xã hội chủ nghĩa việt nam độc lập tự do hạnh phúc căn cứ nghị định số của chính phủ quy định chi
tiết thi hành một số điều luật đất đai quyết định này có hiệu lực kể từ ngày ký ủy ban nhân dân tỉnh giám đốc sở tài
nguyên môi trường hợp đồng kinh tế bên bán mua thanh toán tiền thuế giá trị gia tăng địa chỉ người đại diện chức vụ kế
toán trưởng phụ lục danh mục thủ tục hành chính thời hạn giải quyết phí lệ công ty cổ phần thương mại dịch vụ xây dựng
khách hàng doanh thu lợi nhuận sau chưa phân phối nguồn vốn tổng cộng đơn vị tính thành đồng năm tháng trước khi được
và các theo với không cho những hoặc những việc thực hiện trách nhiệm kiểm tra báo cáo bảng kết quả hoạt động""".split()


def words(rng, count):
    mode = rng.choice(["prose", "prose", "capitals", "numbers", "mixed"])
    out = []
    for _ in range(count):
        kind = rng.choice(["prose", "capitals", "numbers"]) if mode == "mixed" else mode
        word = rng.choice(WORDS)
        if kind == "numbers":
            word = f"{rng.randrange(10 ** rng.randint(1, 10)):,}".replace(",", ".")
        elif kind == "capitals":
            word = word.upper()
        elif rng.random() < 0.15:
            word = word.capitalize()
        out.append(word)
    return " ".join(out)


def draw_page(rng):
    """A grey page at 150 dpi, worn as by a scanner."""
    surface = cairo.ImageSurface(cairo.FORMAT_RGB24, 1240, 1754)
    context = cairo.Context(surface)
    context.set_source_rgb(1, 1, 1)
    context.paint()
    context.set_source_rgb(0, 0, 0)
    y = 80
    while y < 1600:
        layout = PangoCairo.create_layout(context)
        style = rng.choice(["", "", "", "bold", "italic"])
        layout.set_font_description(Pango.FontDescription(f"{rng.choice(FONTS)} {style} {rng.uniform(12, 26):.1f}"))
        layout.set_width(rng.choice([300, 700, 1080]) * Pango.SCALE)
        layout.set_text(words(rng, 25), -1)
        context.move_to(80, y)
        PangoCairo.show_layout(context, layout)
        y += layout.get_pixel_size()[1] + 15
    page = np.ndarray((1754, 1240, 4), np.uint8, surface.get_data())[..., 0].astype(np.float32)
    turn = cv2.getRotationMatrix2D((620, 877), rng.choice([0, rng.uniform(-5, 5)]), 1)
    page = cv2.warpAffine(page, turn, (1240, 1754), borderValue=255)
    page = cv2.GaussianBlur(page, (0, 0), rng.uniform(0.2, 0.9))
    ink = rng.uniform(0, 110)
    page = ink + page * (rng.uniform(220, 255) - ink) / 255
    noise = np.random.default_rng(rng.randrange(1 << 30)).normal(0, rng.uniform(0, 8), page.shape)
    return np.clip(page + noise, 0, 255).astype(np.uint8)


def cut_letters(page, rng):
    ink = cv2.adaptiveThreshold(cv2.GaussianBlur(page, (3, 3), 0), 255, cv2.ADAPTIVE_THRESH_MEAN_C,
                                cv2.THRESH_BINARY_INV, 35, 35)
    _, _, stats, _ = cv2.connectedComponentsWithStats(ink)
    letters = [s for s in stats[1:] if 8 <= max(s[2:4]) <= 48 and min(s[2:4]) * 3 >= max(s[2:4])]
    for x, y, width, height, _ in rng.sample(letters, min(400, len(letters))):
        step = REACH * max(width, height) / SIDE
        first = [middle - step * (SIDE - 1) / 2 - 0.5 for middle in (x + width / 2, y + height / 2)]
        place = np.array([[step, 0, first[0]], [0, step, first[1]]], np.float32)
        yield cv2.warpAffine(ink, place, (SIDE, SIDE), flags=cv2.INTER_LINEAR | cv2.WARP_INVERSE_MAP)


def four_ways(letters):
    turned = [np.rot90(letters, -way, (1, 2)) for way in range(4)]
    return np.stack(turned, 1).reshape(-1, SIDE * SIDE)


def train(letters, rounds=20, batch=256):
    random_numbers = np.random.default_rng(1)
    parts = [random_numbers.normal(0, 0.05, (SIDE * SIDE, HIDDEN)), np.zeros(HIDDEN), random_numbers.normal(0, 0.3, HIDDEN)]
    parts = [part.astype(np.float32) for part in parts]
    means, squares, step = [0 * part for part in parts], [0 * part for part in parts], 0
    for number in range(rounds):
        rate = 2e-3 * (1 - number / rounds) + 1e-5
        order = random_numbers.permutation(len(letters))
        for start in range(0, len(order) - batch + 1, batch):
            some = letters[order[start:start + batch]].astype(np.float32) / 255
            ways = four_ways(np.roll(some, random_numbers.integers(-1, 2, 2), (1, 2)))
            hidden = np.maximum(ways @ parts[0] + parts[1], 0)
            scores = (hidden @ parts[2]).reshape(-1, 4)
            chance = np.exp(scores - scores.max(1, keepdims=True))
            chance /= chance.sum(1, keepdims=True)
            chance[:, 0] -= 1  # the first way is the right one
            slope = chance.reshape(-1) / batch
            back = np.outer(slope, parts[2]) * (hidden > 0)
            slopes = [ways.T @ back + 1e-5 * parts[0], back.sum(0), hidden.T @ slope]
            step += 1
            for part, slope, mean, square in zip(parts, slopes, means, squares):
                mean += 0.1 * (slope - mean)
                square += 0.001 * (slope * slope - square)
                part -= rate * mean / (1 - 0.9 ** step) / (np.sqrt(square / (1 - 0.999 ** step)) + 1e-8)
        print(f"round {number + 1}: loss {-np.log(chance[:, 0] + 1).mean():.3f}", flush=True)
    return parts


def write(path, parts):
    weights, offsets, shares = parts
    scale = np.abs(weights).max(0) / 127  # for each unit; moved into its share of the score
    with open(path, "w") as out:
        out.write("// Written by tools/train_upright_letters.py.\n")
        for name, kind, values in (("letter_weights", "std::int8_t", np.rint(weights / scale).astype(int).T.ravel()),
                                   ("letter_offsets", "float", offsets / scale), ("letter_shares", "float", shares * scale)):
            out.write(f"constexpr {kind} {name}[] = {{\n")
            texts, line = [str(v) if kind != "float" else f"{v:.6g}f".replace("f", "f" if "." in f"{v:.6g}" or "e" in f"{v:.6g}" else ".0f") for v in values], ""
            for text in texts:
                if len(line) + len(text) > 105:
                    out.write(line + "\n")
                    line = ""
                line += text + ","
            out.write(line + "\n};\n")


def main():
    rng = random.Random(1)
    letters = np.array([letter for _ in range(300) for letter in cut_letters(draw_page(rng), rng)])
    print(len(letters), "letters")
    parts = train(letters)
    if len(sys.argv) > 2:
        np.savez(sys.argv[2], W=parts[0], b=parts[1], v=parts[2])
    write(sys.argv[1], parts)


if __name__ == "__main__":
    main()
