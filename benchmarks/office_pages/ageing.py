"""Seals and signatures on a drawn page, and what scanners, copiers, faxes and phones do to it."""
import cv2
import numpy as np
from PIL import Image, ImageDraw, ImageFont

from photographing import WAYS, photographed

FONT = "/usr/share/fonts/truetype/croscore/Arimo-Bold.ttf"
RED, BLUE, VIOLET = (38, 30, 205), (165, 60, 30), (160, 50, 95)  # as OpenCV orders them


def seal(rng, size, texts):
    """A round seal as a mask from 0 to 1: rings, a star, words around it and a few in its middle."""
    scale, side = 2, 2 * size
    image = Image.new("L", (side, side))
    draw = ImageDraw.Draw(image)
    width = max(4, side // rng.choice([60, 75, 90]))
    draw.ellipse((width, width, side - width, side - width), outline=255, width=width)
    inner = side * rng.uniform(0.2, 0.24)
    draw.ellipse((inner, inner, side - inner, side - inner), outline=255, width=max(2, width // 2))
    font = ImageFont.truetype(FONT, int(side * 0.085))
    around, middle = texts
    arc = min(300, 11 * len(around))
    for index, letter in enumerate(around):
        angle = -arc / 2 + arc * (index + 0.5) / len(around)
        tile = Image.new("L", (side, side))
        ImageDraw.Draw(tile).text((side / 2, side * 0.125), letter, 255, font, anchor="mm")
        image.paste(255, mask=tile.rotate(-angle))
    star = []
    for point in range(10):
        radius = side * (0.035 if point % 2 else 0.085)
        angle = np.pi * point / 5
        y = 0.86 * side if middle else 0.5 * side
        star.append((side / 2 + radius * np.sin(angle) * (0.6 if middle else 2),
                     y - radius * np.cos(angle) * (0.6 if middle else 2)))
    draw.polygon(star, fill=255)
    if middle:
        font = ImageFont.truetype(FONT, int(side * 0.075))
        for index, line in enumerate(middle.split("\n")):
            draw.text((side / 2, side * (0.43 + 0.1 * index)), line, 255, font, anchor="mm")
    image = image.rotate(rng.uniform(-18, 18)).resize((side // scale, side // scale), Image.LANCZOS)
    mask = np.asarray(image, np.float32) / 255
    noise = np.random.default_rng(rng.getrandbits(32))
    worn = cv2.GaussianBlur(noise.normal(0.5, 1, mask.shape).astype(np.float32), (0, 0), size / 40) * size / 20
    return mask * np.clip(rng.uniform(0.75, 1) + 0.25 * worn, 0.25, 1)


def pen(rng, width, height):
    """Loops of a signature as a mask from 0 to 1."""
    mask = np.zeros((height, width), np.uint8)
    count = rng.randint(7, 14)
    points = np.array([(width * (0.08 + 0.8 * i / count + rng.uniform(-0.1, 0.1)), height * rng.uniform(0.08, 0.92))
                       for i in range(count)])
    if rng.random() < 0.5:
        points = np.vstack([points, [(width * 0.05, height * 0.8), (width * 0.95, height * rng.uniform(0.5, 0.8))]])
    curve = []
    for a, b, c, d in zip(points, points[1:], points[2:], points[3:]):
        for t in np.linspace(0, 1, 16, endpoint=False):
            curve.append(0.5 * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t**2 +
                                (3 * b - a - 3 * c + d) * t**3))
    cv2.polylines(mask, [np.int32(np.array(curve) * 8)], False, 255, max(2, round(height / rng.uniform(35, 60))),
                  cv2.LINE_AA, 3)
    return mask.astype(np.float32) / 255


def press(image, mask, color, left, top):
    """Ink on paper: what is below shines through only where it is darker."""
    left, top = int(left), int(top)
    height, width = image.shape[:2]
    x0, y0, x1, y1 = max(left, 0), max(top, 0), min(left + mask.shape[1], width), min(top + mask.shape[0], height)
    if x0 >= x1 or y0 >= y1:
        return
    part = mask[y0 - top:y1 - top, x0 - left:x1 - left, None]
    below = image[y0:y1, x0:x1].astype(np.float32)
    image[y0:y1, x0:x1] = below * (1 - part * (1 - np.array(color, np.float32) / 255))


def sign(rng, image, dpi, blocks):
    """Pen and seal over each signer's block: (office box, name box, sealed?) in pixels."""
    for office, name, sealed in blocks:
        middle = (office[0] + office[2]) / 2
        gap = max(name[1] - office[3], 0.5 * dpi)
        if rng.random() < 0.9:
            width, height = int(dpi * rng.uniform(0.9, 1.5)), int(min(gap * rng.uniform(0.8, 1.35), dpi * 1.1))
            color = BLUE if rng.random() < 0.75 else (40, 40, 40)
            press(image, pen(rng, width, height), color, middle - width * rng.uniform(0.35, 0.65),
                  office[3] + gap * rng.uniform(-0.1, 0.15))
        if sealed:
            size = int(dpi * rng.uniform(1.3, 1.5))
            words = rng.choice([("CÔNG TY CỔ PHẦN * M.S.D.N 0301", "AN KHANG\nPHÁT"),
                                ("ỦY BAN NHÂN DÂN XÃ * HUYỆN", ""), ("TRƯỜNG THCS * PHÒNG GIÁO DỤC", ""),
                                ("CÔNG TY TNHH * T.P ĐÀ NẴNG", "MINH\nLONG")])
            press(image, seal(rng, size, words), RED, middle - size * rng.uniform(0.55, 1.0),
                  office[3] + gap / 2 - size * rng.uniform(0.4, 0.6))


def seal_over(rng, image, dpi, box):
    """A seal over a part of a table, in red or violet."""
    size = int(dpi * rng.uniform(1.3, 1.5))
    left, top = (middle * dpi / 72 - size * rng.uniform(0.3, 0.7) for middle in box[:2])
    press(image, seal(rng, size, ("CÔNG TY CỔ PHẦN * M.S.D.N 0301", "ĐÃ\nTHU TIỀN")), rng.choice([RED, RED, VIOLET]), left, top)


def gray(image):
    return cv2.cvtColor(image, cv2.COLOR_BGR2GRAY) if image.ndim == 3 else image


def turned(image, degrees, paper=255):
    height, width = image.shape[:2]
    turn = cv2.getRotationMatrix2D((width / 2, height / 2), degrees, 1)
    return cv2.warpAffine(image, turn, (width, height), flags=cv2.INTER_CUBIC, borderValue=(paper, ) * 3)


def grained(noise, image, strength):
    return (image + noise.normal(0, strength, image.shape)).clip(0, 255).astype(np.uint8)


def scan(rng, noise, image, streaks=False, skew=0.5):
    image = turned(image, rng.uniform(-skew, skew))
    image = cv2.GaussianBlur(image, (0, 0), rng.uniform(0.4, 0.8)).astype(np.float32)
    image = rng.uniform(10, 40) + image * rng.uniform(0.78, 0.85)
    for _ in range(rng.randint(2, 5) if streaks else 0):
        x = rng.randrange(image.shape[1])
        image[:, x:x + rng.randint(1, 3)] -= rng.uniform(20, 110)
    return grained(noise, image, rng.uniform(2, 5))


def copy(rng, noise, image):
    """One turn on a photocopier: harsh contrast, strokes thicker or thinner, dust, dark edges."""
    image = turned(gray(image), rng.uniform(-0.7, 0.7)).astype(np.float32)
    height, width = image.shape
    image = cv2.GaussianBlur(image, (0, 0), width / 1650 * rng.uniform(0.7, 1.1)) + noise.normal(0, 12, image.shape)
    level, slope = rng.uniform(120, 185), rng.uniform(2.5, 5)
    image = ((image - level) * slope + 128).clip(rng.uniform(0, 30), 255)
    for _ in range(rng.randint(30, 250)):
        cv2.circle(image, (rng.randrange(width), rng.randrange(height)), rng.choice([0, 1, 1, 1, 2]),
                   rng.uniform(0, 120), -1)
    if rng.random() < 0.5:
        edge = rng.randint(4, 30)
        side = rng.randrange(4)
        band = [image[:, :edge], image[:, -edge:], image[:edge], image[-edge:]][side]
        band[:] = noise.normal(40, 30, band.shape)
    if rng.random() < 0.25:  # the holes of a binder, 8 cm apart
        x, middle, away = width * rng.uniform(0.04, 0.06), height * rng.uniform(0.48, 0.52), height * 40 / 297
        for y in middle - away, middle + away:
            cv2.circle(image, (int(x), int(y)), int(height * 3 / 297), rng.uniform(0, 60), -1)
    return cv2.GaussianBlur(image, (0, 0), 0.5).clip(0, 255).astype(np.uint8)


def fax(rng, noise, image, fine):
    """One bit for each point, 204 points across an inch and 196 or 98 down; shown with square points."""
    image = turned(gray(image), rng.uniform(-0.5, 0.5))
    height, width = image.shape
    small = cv2.resize(image, (width, height if fine else height // 2), interpolation=cv2.INTER_AREA)
    level = rng.uniform(135, 185)
    small = np.where(small + noise.normal(0, 14, small.shape) > level, 255, 0).astype(np.uint8)
    spots = noise.random(small.shape)
    small[spots < 0.0006] = 0
    small[spots > 0.9985] = 255
    for _ in range(rng.randint(0, 2)):
        small[rng.randrange(small.shape[0])] = 255
    return cv2.resize(small, (width, height), interpolation=cv2.INTER_NEAREST)


def photo(rng, noise, image):
    """A sheet on a table, seen from a hand that shakes a little, with a shadow."""
    height, width = image.shape[:2]
    ground = rng.choice([(60, 80, 110), (90, 90, 90), (40, 45, 50), (130, 150, 165)])
    room = int(width * 0.06)
    shift = lambda: rng.uniform(0, 0.05) * width
    corners = np.float32([(room + shift(), room + shift()), (room + width - shift(), room + shift()),
                          (room + width - shift(), room + height - shift()), (room + shift(), room + height - shift())])
    view = cv2.getPerspectiveTransform(np.float32([(0, 0), (width, 0), (width, height), (0, height)]), corners)
    size = (width + 2 * room, height + 2 * room)
    sheet = cv2.warpPerspective(image, view, size, flags=cv2.INTER_AREA, borderMode=cv2.BORDER_CONSTANT,
                                borderValue=ground).astype(np.float32)
    y, x = np.mgrid[0:size[1], 0:size[0]].astype(np.float32)
    angle = rng.uniform(0, 2 * np.pi)
    slope = (np.cos(angle) * (x / size[0] - 0.5) + np.sin(angle) * (y / size[1] - 0.5))
    light = rng.uniform(0.72, 0.9) + rng.uniform(0.1, 0.3) * slope
    if rng.random() < 0.6:
        light *= 1 - rng.uniform(0.15, 0.35) / (1 + np.exp(-(slope + rng.uniform(-0.2, 0.2)) * 40))
    sheet = cv2.GaussianBlur(sheet * light[..., None] * np.float32([rng.uniform(0.85, 1), 0.97, 1]), (0, 0),
                             rng.uniform(0.5, 0.9))
    return grained(noise, sheet, rng.uniform(2, 5))


def aged(name, rng, image, beside=None):
    """The page as `name` leaves it, and the ending of its file. `beside`: the next page of a book."""
    noise = np.random.default_rng(rng.getrandbits(32))
    if name in WAYS:
        return photographed(name, rng, noise, image, beside), ".jpg"
    if name in ("screen", "clean", "clean300"):
        return image, ".png"
    if name in ("scan300", "scan200"):
        return scan(rng, noise, image), ".png"
    if name == "scan150":
        return scan(rng, noise, image), ".jpg"
    if name == "streaks":
        return scan(rng, noise, image, True, 1.5), ".png"
    if name == "photo":
        return photo(rng, noise, image), ".jpg"
    if name == "copy":
        return copy(rng, noise, image), ".png"
    if name == "copy2":
        return copy(rng, noise, copy(rng, noise, image)), ".png"
    return fax(rng, noise, copy(rng, noise, image) if name == "faxcopy" else image, rng.random() < 0.6), ".png"


DPI = {"scan300": 300, "clean300": 300, "scan150": 150, "screen": 110}
HARSH = ["copy", "copy2", "fax", "copy2", "copy", "fax", "copy2", "faxcopy"]
MILD = ["scan300", "photo", "scan200", "streaks", "photo", "scan150", "scan200", "photo"]
COLORED = ["clean", "scan200", "clean300", "scan300", "scan150"]
