"""Digits as people write them by hand into forms: strokes of a pen, not letters of a font."""
import cv2
import numpy as np

SIDE = 20  # pixels of a cut-out
NO_DIGIT = 10

# The ways in which each digit is written: its strokes, as the points that a pen goes through in a box of a height of 100.
# "|" is a corner, ";" lifts the pen.
FORMS = {
    "0": [
        "18,6 2,40 8,88 34,98 56,62 54,20 42,4",
        "28,0 8,18 0,50 8,85 28,100 48,82 56,50 46,14 28,0",
        "40,4 14,6 0,45 10,92 34,98 55,66 52,22 32,0 18,6",
        "30,6 6,24 0,60 16,98 44,92 58,52 48,10 26,0 12,12",
        "50,10 22,2 2,40 8,88 36,100 60,64 56,20 40,2",
    ],
    "1": [
        "0,50 40,0 | 40,0 26,100",
        "0,90 44,0 | 44,0 20,100",
        "10,0 10,100",
        "14,0 8,100",
        "0,28 22,0 | 22,0 20,100",
        "0,45 32,0 | 32,0 28,100",
        "0,70 40,0 | 40,0 34,100",
        "0,95 46,0 | 46,0 38,100",
        "0,100 40,2 | 40,2 42,100",
        "0,60 18,38 34,0 | 34,0 24,100",
        "0,25 20,0 | 20,0 20,100; 0,100 40,100",
    ],
    "2": [
        "48,24 40,32 34,22 46,2 66,2 72,22 56,52 30,84 8,98 0,88 10,72 34,74 56,90 86,100",
        "30,26 20,30 18,12 36,0 54,12 46,44 20,84 4,96 0,84 14,72 36,80 74,100",
        "14,22 6,12 22,0 46,8 44,36 22,74 2,96 | 2,96 40,92 56,98",
        "16,28 6,22 10,10 30,0 48,16 40,50 16,84 2,98 -4,86 10,78 34,92 72,88",
        "20,30 10,34 2,22 14,4 36,0 50,20 40,56 14,92 0,96 0,82 16,80 40,96 76,86",
        "12,24 4,14 24,0 46,10 46,40 20,86 0,100 -6,88 6,80 30,94 64,84",
        "2,26 14,4 34,0 50,18 42,48 20,78 0,100 | 0,100 30,98 62,100",
        "4,20 24,0 48,14 40,50 8,98 | 8,98 60,94",
        "6,30 4,10 30,0 50,16 42,52 18,88 2,98 0,84 14,80 36,92 66,98",
        "22,26 10,34 4,18 24,0 48,10 44,44 20,82 4,98 0,86 14,78 34,90 70,94",
        "14,30 4,20 20,2 44,6 46,36 26,74 4,94 2,80 20,82 44,98 72,90",
        "0,12 30,0 52,16 30,62 2,100 | 2,100 58,100",
    ],
    "3": [
        "24,22 14,22 20,4 42,0 50,16 36,40 26,46 | 26,46 50,54 52,80 28,100 0,96 4,84",
        "30,18 20,16 34,0 54,8 50,28 28,44 | 28,44 52,54 46,84 18,100 0,94",
        "2,14 24,0 46,14 38,38 18,46 | 18,46 46,54 52,80 30,100 0,88",
        "2,2 52,0 | 52,0 20,40 | 20,40 50,52 50,84 24,100 0,90",
        "0,4 48,2 | 48,2 14,44 | 14,44 44,48 48,78 24,98 0,96",
        "6,8 32,0 46,18 20,42 12,44 30,44 50,62 40,94 14,100 0,84",
        "0,10 28,0 44,18 16,46 | 16,46 48,58 40,92 4,100",
        "8,10 40,2 30,30 14,40 | 14,40 48,50 44,86 12,100 0,88 10,82",
    ],
    "4": [
        "44,0 4,96 | 4,96 30,62 96,50; 84,10 78,100",
        "30,0 6,88 | 6,88 40,58 92,50; 80,6 72,98",
        "28,4 4,66 | 4,66 94,56; 78,12 74,100",
        "24,0 2,56 | 2,56 84,46; 70,0 56,100",
        "20,4 0,52 | 0,52 78,50; 62,10 50,96",
        "18,0 6,40 2,60 30,56 74,48; 66,4 58,50 52,100",
        "34,0 0,66 | 0,66 62,66; 44,34 42,100",
        "10,0 2,54 | 2,54 58,52; 46,0 44,100",
        "12,6 0,58 | 0,58 56,54; 52,10 40,100",
        "40,0 0,70 | 0,70 60,68; 40,0 40,100",
        "6,0 4,50 | 4,50 50,50; 50,0 50,100",
        "20,0 0,60 20,66 64,60; 56,16 36,100",
        "14,10 4,62 | 4,62 56,48; 58,0 46,100",
        "44,0 2,62 | 2,62 60,64; 46,0 42,62 36,100",
    ],
    "5": [
        "8,2 6,42 | 6,42 30,36 52,58 40,94 0,96; 8,2 52,0",
        "52,0 10,2 | 10,2 6,42 | 6,42 36,38 52,66 34,98 0,92",
        "12,0 4,40 30,40 50,62 38,96 2,98; 12,2 56,4",
        "54,4 16,2 6,44 | 6,44 40,44 48,74 24,100 0,92",
        "10,10 8,46 38,44 50,70 26,100 0,88; 6,6 60,0",
    ],
    "6": [
        "30,0 8,50 6,90 30,98 48,76 40,58 22,66 16,84",
        "20,2 4,50 10,96 40,96 54,70 38,52 20,74",
        "44,0 14,32 0,70 16,100 42,92 48,66 28,52 6,70",
        "34,0 6,44 2,82 26,100 48,80 36,54 10,62",
        "50,6 22,8 2,52 8,92 36,98 50,72 30,52 4,66",
        "26,0 4,56 10,96 38,96 42,68 20,60 4,76",
    ],
    "7": [
        "0,2 54,0 | 54,0 22,100",
        "0,6 50,2 | 50,2 34,40 18,100; 10,48 52,46",
        "2,14 4,2 52,2 | 52,2 30,44 24,100",
        "0,4 28,8 54,0 | 54,0 26,56 18,100; 8,52 48,44",
        "0,0 48,0 | 48,0 40,100",
    ],
    "8": [
        "46,12 26,0 8,14 18,38 44,62 44,90 22,100 2,84 12,58 40,36 46,12",
        "24,46 6,22 24,0 44,20 24,46 2,74 24,100 48,74 24,46",
        "40,6 14,4 10,30 40,56 46,88 18,98 2,76 22,50 48,20 40,4",
        "52,4 28,2 12,22 34,48 44,80 20,100 2,82 20,56 54,10",
        "26,44 8,20 28,2 42,18 26,44; 26,46 0,74 24,100 48,76 26,46",
    ],
    "9": [
        "84,6 40,0 8,18 6,38 30,48 64,34 82,8 | 82,8 80,60 62,90 4,100",
        "74,2 32,4 4,24 14,46 48,42 72,12 | 72,12 72,70 52,94 0,98",
        "50,6 26,0 4,14 8,38 34,40 50,18 | 52,4 50,60 34,96 6,94 0,84",
        "44,8 22,0 2,20 10,42 34,40 46,26 | 46,20 44,62 26,98 4,92",
        "52,8 28,0 4,10 0,34 18,46 42,36 | 50,14 52,56 40,92 10,100",
        "46,14 24,0 2,22 12,48 38,42 48,12 | 48,12 46,60 40,100",
        "44,10 18,2 2,28 20,50 44,30 46,8 | 46,8 44,100",
        "46,16 20,0 0,24 16,46 42,30 48,10 50,60 36,96 4,96",
        "48,8 18,4 4,32 24,46 46,20 | 46,20 46,74 28,100 4,90",
        "42,20 20,0 0,26 20,48 42,26 38,70 14,100",
        "50,4 22,4 6,26 22,40 48,16 | 48,16 52,62 30,100 2,84",
    ],
}



def parse(form):
    """The strokes of a digit, each in parts that run smoothly."""
    read = lambda part: np.array([tuple(map(float, point.split(","))) for point in part.split()]) / 100
    return [[read(part) for part in stroke.split("|")] for stroke in form.split(";")]


STROKES = {digit: [parse(form) for form in forms] for digit, forms in FORMS.items()}


def smooth(points, steps=8):
    """A curve through all points, as Catmull and Rom draw it."""
    if len(points) < 3:
        return np.linspace(points[0], points[-1], steps)
    p = np.vstack([2 * points[0] - points[1], points, 2 * points[-1] - points[-2]])
    t = np.linspace(0, 1, steps, endpoint=False)[:, None]
    pieces = [
        0.5 * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t**2 + (3 * b - a - 3 * c + d) * t**3)
        for a, b, c, d in zip(p, p[1:], p[2:], p[3:])
    ]
    return np.vstack(pieces + [points[-1:]])


class Hand:
    """How one person writes."""

    def __init__(self, rng):
        self.rng = rng
        self.slant, self.rise = rng.gauss(0.12, 0.2), rng.gauss(0, 0.05)
        self.wide, self.between = rng.uniform(0.75, 1.45), rng.uniform(0.02, 0.4)
        self.shake, self.uneven = rng.uniform(0.01, 0.07), rng.uniform(0.02, 0.14)
        self.forms = {digit: rng.choice(forms) for digit, forms in STROKES.items()}

    def write(self, text):
        """The strokes of each digit of a number; they are about one high."""
        rng, x, written = self.rng, 0.0, []
        for n, digit in enumerate(text):
            form = self.forms[digit] if rng.random() < 0.85 else rng.choice(STROKES[digit])
            size, low = 1 + rng.gauss(0, self.uneven), rng.gauss(0, self.uneven / 2)
            lean, wide = self.slant + rng.gauss(0, 0.06), self.wide * (1 + rng.gauss(0, 0.08))
            bend, phase = np.array([rng.gauss(0, 0.05), rng.gauss(0, 0.05)]), rng.uniform(0, 6)
            strokes = []
            for stroke in form:
                pieces = []
                for part in stroke:
                    points = part + [[rng.gauss(0, self.shake), rng.gauss(0, self.shake)] for _ in part]
                    points += bend * np.sin(2.5 * points[:, ::-1] + phase)
                    if pieces:
                        points[0] = pieces[-1][-1]
                    pieces.append(smooth(points))
                line = np.vstack(pieces)
                line[:, 0] = line[:, 0] * wide + (1 - line[:, 1]) * lean
                strokes.append(line * size + [0, 1 - size + low + self.rise * n])
            left, right = min(s[:, 0].min() for s in strokes), max(s[:, 0].max() for s in strokes)
            written.append([s + [x - left, 0] for s in strokes])
            x += right - left + max(-0.08, self.between + rng.gauss(0, 0.07))
        return written


def some_number(rng):
    if rng.random() < 0.4:  # of a date
        return rng.choice(["%02d", "%02d", "%02d", "%d"]) % rng.randint(1, 31)
    return "".join(rng.choice("0123456789") for _ in range(rng.choice([1, 2, 2, 3, 3, 3, 3, 4, 4, 5])))


def cut_out(picture):
    """The ink of a picture in the middle of a small one, as src/ocr/reading/handwriting.cpp cuts it out: keep them alike."""
    ink = np.argwhere(picture > 80)
    if len(ink) < 6:
        return None
    (top, left), (bottom, right) = ink.min(0), ink.max(0) + 1
    scale = max(bottom - top, right - left) / (SIDE - 2)
    first = [middle - scale * (SIDE - 1) / 2 - 0.5 for middle in ((left + right) / 2, (top + bottom) / 2)]
    place = np.array([[scale, 0, first[0]], [0, scale, first[1]]], np.float32)
    if scale > 1.5:
        picture = cv2.blur(picture, (round(scale),) * 2)
    return cv2.warpAffine(picture, place, (SIDE, SIDE), flags=cv2.INTER_LINEAR | cv2.WARP_INVERSE_MAP)


def cut_digits(rng, noise):
    """The digits of a number with their values, and what is none: two in one, parts of one."""
    hand, text = Hand(rng), some_number(rng)
    high = rng.uniform(26, 60)  # pixels of a digit
    pen = high * rng.choice([rng.uniform(0.06, 0.13), rng.uniform(0.06, 0.2)])
    blur, grainy = rng.uniform(0.3, 1) * high / 40, rng.random() < 0.2
    black = rng.uniform(60, 140) if rng.random() < 0.4 else None

    def draw(strokes):
        margin, points = 12, np.vstack(strokes)
        size = [int(side * high) + 2 * margin + 2 for side in np.ptp(points, 0)]
        picture = np.zeros(size[::-1], np.uint8)
        for stroke in strokes:
            places = np.round(((stroke - points.min(0)) * high + margin) * 8).astype(np.int32)
            cv2.polylines(picture, [places], False, 255, max(1, round(pen)), cv2.LINE_AA, 3)
        picture = picture.astype(np.float32)
        if grainy:  # a pen that leaves gaps
            grain = noise.random((size[1] // 3 + 1, size[0] // 3 + 1), np.float32)
            picture *= np.clip(0.35 + 1.3 * cv2.resize(grain, size), 0, 1)
        picture = cv2.GaussianBlur(picture, (0, 0), blur)
        return (np.where(picture > black, 255, 0) if black else picture.clip(0, 255)).astype(np.uint8)

    found, digits = [], hand.write(text)
    for n, (digit, strokes) in enumerate(zip(text, digits)):
        whole = draw(strokes)
        found.append((whole, int(digit)))
        if n and rng.random() < 0.45:
            found.append((draw(digits[n - 1] + strokes), NO_DIGIT))
        if digit != "1" and rng.random() < 0.3:
            part, at = whole.copy(), round(whole.shape[1] * rng.uniform(0.35, 0.65))
            part[:, at:] = 0
            found.append((part if rng.random() < 0.5 else whole - part, NO_DIGIT))
    for picture, value in found:
        cutout = cut_out(picture)
        # A bare stroke is a 1, whatever it was cut out of.
        if cutout is not None and (value != NO_DIGIT or (cutout.max(0) > 100).sum() > 6):
            yield cutout, value
