"""Trains the small networks that judge letters, and writes them as C++ tables.

    python3 -m letters.train upright ../src/preprocess/upright_letters.inc
    python3 -m letters.train styles ../src/line_style/letter_styles.inc
    python3 -m letters.train digits ../src/ocr/reading/handwritten_digits.inc

The first two learn from drawn Vietnamese words, capitals and numbers in many fonts, worn as by a scanner.
"upright" sees a letter with what stands around it and gives one score, high when it stands
upright. "styles" sees a piece of a word and gives two, for bold and italic. The way that letters
are cut out follows page_rotation.cpp and typography.cpp: keep them alike. "digits" sees a digit written by
hand (hand.py) and gives a score for each value, and one for what is none.

Takes some minutes each. Needs python3-gi, python3-gi-cairo, gir1.2-pango-1.0, python3-opencv and
the fonts below.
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

from letters.hand import NO_DIGIT, cut_digits

FONTS = ["Liberation Serif", "Liberation Sans", "TeX Gyre Termes", "TeX Gyre Heros", "Noto Serif", "Noto Sans",
         "DejaVu Serif", "DejaVu Sans", "Carlito", "Open Sans", "Roboto", "FreeSerif", "Charis SIL"]
WORDS = """cộng hòa xã hội chủ nghĩa việt nam độc lập tự do hạnh phúc căn cứ nghị định số của chính phủ quy định chi
tiết thi hành một số điều luật đất đai quyết định này có hiệu lực kể từ ngày ký ủy ban nhân dân tỉnh giám đốc sở tài
nguyên môi trường hợp đồng kinh tế bên bán mua thanh toán tiền thuế giá trị gia tăng địa chỉ người đại diện chức vụ kế
toán trưởng phụ lục danh mục thủ tục hành chính thời hạn giải quyết phí lệ công ty cổ phần thương mại dịch vụ xây dựng
khách hàng doanh thu lợi nhuận sau chưa phân phối nguồn vốn tổng cộng đơn vị tính thành đồng năm tháng trước khi được
và các theo với không cho những hoặc những việc thực hiện trách nhiệm kiểm tra báo cáo bảng kết quả hoạt động""".split()


def some_words(rng, count):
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
        out.append(word + (rng.choice(":,.;") if rng.random() < 0.08 else ""))
    return out


def canvas(width, height):
    surface = cairo.ImageSurface(cairo.FORMAT_RGB24, width, height)
    context = cairo.Context(surface)
    context.set_source_rgb(1, 1, 1)
    context.paint()
    context.set_source_rgb(0, 0, 0)
    return surface, context


def pixels_of(surface):
    shape = surface.get_height(), surface.get_width(), 4
    return np.ndarray(shape, np.uint8, surface.get_data())[..., 0].astype(np.float32)


def worn(page, rng, blur):
    page = cv2.GaussianBlur(page, (0, 0), blur)
    ink = rng.uniform(0, 100)
    page = ink + page * (rng.uniform(215, 255) - ink) / 255
    page += np.random.default_rng(rng.randrange(1 << 30)).normal(0, rng.uniform(0, 9), page.shape)
    page = np.clip(page, 0, 255).astype(np.uint8)
    if rng.random() < 0.5:
        quality = [cv2.IMWRITE_JPEG_QUALITY, rng.randint(45, 92)]
        page = cv2.imdecode(cv2.imencode(".jpg", page, quality)[1], 0)
    return page


# Which way up -----------------------------------------------------------------------------------

SIDE, REACH = 20, 1.8  # pixels of a cut-out; its side over the letter's


def draw_page(rng):
    """A page at 150 dpi, up to 5 degrees askew."""
    surface, context = canvas(1240, 1754)
    y = 80
    while y < 1600:
        layout = PangoCairo.create_layout(context)
        style = rng.choice(["", "", "", "bold", "italic"])
        layout.set_font_description(Pango.FontDescription(f"{rng.choice(FONTS)} {style} {rng.uniform(12, 26):.1f}"))
        layout.set_width(rng.choice([300, 700, 1080]) * Pango.SCALE)
        layout.set_text(" ".join(some_words(rng, 25)), -1)
        context.move_to(80, y)
        PangoCairo.show_layout(context, layout)
        y += layout.get_pixel_size()[1] + 15
    turn = cv2.getRotationMatrix2D((620, 877), rng.choice([0, rng.uniform(-5, 5)]), 1)
    page = cv2.warpAffine(pixels_of(surface), turn, (1240, 1754), borderValue=255)
    return worn(page, rng, rng.uniform(0.2, 0.9))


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
    """Every letter turned clockwise by 0, 90, 180 and 270 degrees."""
    return np.stack([np.rot90(letters, -way, (1, 2)) for way in range(4)], 1).reshape(-1, SIDE * SIDE)


def upright_slope(scores, _):
    ways = scores.reshape(-1, 4)
    chance = np.exp(ways - ways.max(1, keepdims=True))
    chance /= chance.sum(1, keepdims=True)
    chance[:, 0] -= 1  # the first way is the right one
    return chance.reshape(-1, 1) / len(ways)


# Bold and italic --------------------------------------------------------------------------------

HIGH, WIDE = 24, 20  # pixels of a piece
ROW, STEP = 12, 7    # height that the row of small letters is scaled to; distance of the pieces


def draw_line(rng):
    """A line of text, and for each word its left and right end and whether it is bold or italic."""
    dpi = rng.choice([150, 200, 200, 300, 300, 300])
    size = rng.uniform(8.5, 16) * dpi / 72
    words = some_words(rng, rng.randint(1, 9))
    height, width = int(size * 2.2), int(size * 0.75 * sum(len(word) + 1 for word in words)) + 60
    surface, context = canvas(width, height)
    font, styles = rng.choice(FONTS + ["Liberation Serif", "TeX Gyre Termes", "Liberation Sans"]), ["", "", "bold", "italic", "bold italic"]
    mixed, style, x, places = rng.random() < 0.4, rng.choice(styles), 12, []
    for word in words:
        if mixed:
            style = rng.choice(styles)
        layout = PangoCairo.create_layout(context)
        description = Pango.FontDescription(f"{font} {style}")
        description.set_absolute_size(size * Pango.SCALE)
        layout.set_font_description(description)
        layout.set_text(word + " ", -1)
        step = layout.get_size()[0] / Pango.SCALE
        if x + step > width - 5:
            break
        context.move_to(x, size * 0.4)
        PangoCairo.show_layout(context, layout)
        places.append((x, x + step - size * 0.25, ("bold" in style, "italic" in style)))
        x += step
    if rng.random() < 0.1:  # underlined
        context.set_line_width(size / 18)
        context.move_to(12, size * 1.55)
        context.line_to(x, size * 1.55)
        context.stroke()
    line = pixels_of(surface)[:, :int(x) + 10]
    if rng.random() < 0.3:  # thickened or thinned
        line = 255 * (line / 255) ** rng.uniform(0.6, 1.5)
    line = worn(line, rng, rng.uniform(0.35, 1.2) * dpi / 300)
    return (255 - line if rng.random() < 0.07 else line), places


def scale_row(line):
    """The ink of a line, scaled so that its row of letters is ROW pixels high; and the scale."""
    low, ground, high = np.percentile(line, (2, 50, 98))
    if high - low < 50:
        return None
    dark_on_light = ground > (low + high) / 2
    if dark_on_light:
        paper = np.percentile(line, 80)
        ink = np.clip((paper - line) / (paper - low), 0, 1)
    else:
        paper = np.percentile(line, 20)
        ink = np.clip((line - paper) / (high - paper), 0, 1)
    ink[ink < 0.15] = 0
    rows = np.convolve(ink.sum(1), np.ones(3) / 3, "same")
    full = np.where(rows > 0.45 * rows.max())[0]
    top, height = full[0], full[-1] + 1 - full[0]
    if height < 5:
        return None
    first, last = round(top - 0.6 * height), round(top + 1.4 * height)
    strip = np.zeros((last - first, ink.shape[1]), np.float32)
    strip[max(first, 0) - first:min(last, len(ink)) - first] = ink[max(first, 0):min(last, len(ink))]
    scale = ROW / height
    size = max(WIDE, round(ink.shape[1] * scale)), HIGH
    return cv2.resize(strip, size, interpolation=cv2.INTER_AREA if scale < 1 else cv2.INTER_LINEAR), scale


def cut_pieces(strip, left, right):
    count = max(1, round((right - left) / STEP))
    padded = np.pad(strip, ((0, 0), (WIDE, WIDE)))
    for i in range(count):
        x = round(left + (i + 0.5) * (right - left) / count - WIDE / 2) + WIDE
        if 0 <= x <= padded.shape[1] - WIDE:
            yield (padded[:, x:x + WIDE] * 255).astype(np.uint8)


def style_slope(scores, wanted):
    return (1 / (1 + np.exp(-scores)) - wanted) / len(scores)


# Handwritten digits -----------------------------------------------------------------------------

def digit_slope(scores, wanted):
    chance = np.exp(scores - scores.max(1, keepdims=True))
    chance /= chance.sum(1, keepdims=True)
    chance[np.arange(len(chance)), wanted] -= 1
    return chance / len(chance)


# All --------------------------------------------------------------------------------------------

def train(cutouts, wanted, units, scores, rounds, inputs, slope_of, batch=256):
    numbers = np.random.default_rng(1)
    pixels = cutouts[0].size
    parts = [numbers.normal(0, 0.05, (pixels, units)), np.zeros(units), numbers.normal(0, 0.3, (units, scores)), np.zeros(scores)]
    parts = [part.astype(np.float32) for part in parts]
    means, squares, step = [0 * part for part in parts], [0 * part for part in parts], 0
    for number in range(rounds):
        rate = 2e-3 * (1 - number / rounds) + 1e-5
        order = numbers.permutation(len(cutouts))
        for start in range(0, len(order) - batch + 1, batch):
            chosen = order[start:start + batch]
            seen = inputs(cutouts[chosen].astype(np.float32) / 255, numbers)
            answers = np.maximum(seen @ parts[0] + parts[1], 0)
            slope = slope_of(answers @ parts[2] + parts[3], wanted[chosen])
            back = (slope @ parts[2].T) * (answers > 0)
            slopes = [seen.T @ back + 1e-5 * parts[0], back.sum(0), answers.T @ slope, slope.sum(0)]
            step += 1
            for part, change, mean, square in zip(parts, slopes, means, squares):
                mean += 0.1 * (change - mean)
                square += 0.001 * (change * change - square)
                part -= rate * mean / (1 - 0.9 ** step) / (np.sqrt(square / (1 - 0.999 ** step)) + 1e-8)
        print(f"round {number + 1} of {rounds}", flush=True)
    return parts


def write(path, name, parts):
    weights, offsets, shares, base = parts
    scale = np.abs(weights).max(0) / 127  # for each unit; moved into its shares of the scores
    tables = (("std::int8_t", "weights", np.rint(weights / scale).astype(int)), ("float", "offsets", offsets / scale),
              ("float", "shares", shares * scale[:, None]), ("float", "base", base))
    with open(path, "w") as out:
        out.write("// Written by models/letters/train.py.\n")
        for kind, part, values in tables:
            out.write(f"constexpr {kind} {name}_{part}[] = {{\n")
            line = ""
            for value in values.ravel():
                text = str(value) if kind != "float" else f"{value:.6e}f"
                if len(line) + len(text) > 105:
                    out.write(line + "\n")
                    line = ""
                line += text + ","
            out.write(line + "\n};\n")


def main():
    what, path = sys.argv[1:]
    rng = random.Random(1)
    flat = lambda some, _: some.reshape(len(some), -1)
    if what == "upright":
        letters = np.array([letter for _ in range(300) for letter in cut_letters(draw_page(rng), rng)])
        shifted = lambda some, numbers: four_ways(np.roll(some, numbers.integers(-1, 2, 2), (1, 2)))
        write(path, what, train(letters, letters, 16, 1, 20, shifted, upright_slope))
    elif what == "styles":
        pieces, wanted = [], []
        while len(pieces) < 300_000:
            line, places = draw_line(rng)
            left = int(places[0][0]) - 2 if places else 0
            row = scale_row(line[rng.randint(0, 3):len(line) - rng.randint(0, 3), left:]) if places else None
            if row is None:
                continue
            for start, end, style in places:
                for piece in cut_pieces(row[0], (start - left) * row[1], (end - left) * row[1]):
                    pieces.append(piece)
                    wanted.append(style)
        write(path, what, train(np.array(pieces), np.array(wanted, np.float32), 24, 2, 20, flat, style_slope))
    elif what == "digits":
        noise, cutouts = np.random.default_rng(1), []
        while len(cutouts) < 400_000:
            cutouts += cut_digits(rng, noise)
        pictures, values = zip(*cutouts)
        write(path, what, train(np.array(pictures), np.array(values), 64, NO_DIGIT + 1, 8, flat, digit_slope))


if __name__ == "__main__":
    main()
