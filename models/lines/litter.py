"""What stands on papers and holds no text: pictures, charts, maps, logos, codes, hatched grounds, holes, staples, creases.

Each drawing takes its width and height in pixels, and `unit`, a point; it gives how much ink lies where, from 0 to 1.
"""
import math

import cv2
import numpy as np
from PIL import Image, ImageDraw, ImageFont

from lines.alphabet import ALIKE, LETTERS

ICON_FONTS = "DejaVuSans.ttf", "DejaVuSans-Bold.ttf"
ICONS = [*range(0x2190, 0x2200), *range(0x25B2, 0x25CB), *range(0x2600, 0x2776), *range(0x2794, 0x27B0)]
ICONS = [chr(c) for c in ICONS if c not in ALIKE and chr(c) not in LETTERS + "○●◯☐☑☒✓✔✗✘✕✖❍❏❐❑❒"]


def clouds(noise, w, h, coarse):
    """Soft patches, the larger ones the stronger."""
    total = np.zeros((h, w), np.float32)
    for octave in range(5):
        cells = max(2, int(coarse * 2**octave))
        grid = noise.random((max(2, cells * h // max(w, 1)), cells), np.float32)
        total += cv2.resize(grid, (w, h), interpolation=cv2.INTER_CUBIC) / 2**octave
    return (total - total.min()) / (np.ptp(total) + 1e-6)


def curve(rng, w, h, count, rough=0.3):
    """Points of a smooth way across the picture."""
    knots = np.cumsum([[rng.gauss(0, rough) * w, rng.gauss(0, rough) * h] for _ in range(count)], 0)
    knots += [rng.random() * w, rng.random() * h]
    at = np.linspace(0, count - 1, 14 * count)
    smooth = lambda v: cv2.GaussianBlur(np.interp(at, range(count), v)[None], (0, 0), 6)[0]
    return np.stack([smooth(knots[:, 0]), smooth(knots[:, 1])], 1).astype(np.int32)


def halftone(rng, noise, grey, unit):
    """As printers make greys: with a screen of dots or lines, with scattered dots, or not at all."""
    kind = rng.choice(["dots", "dots", "lines", "scattered", "grey", "grey"])
    if kind == "grey":
        return grey
    if kind == "scattered":
        return (noise.random(grey.shape, np.float32) < grey).astype(np.float32)
    y, x = np.mgrid[0 : grey.shape[0], 0 : grey.shape[1]].astype(np.float32)
    pitch, angle = rng.uniform(0.6, 2.2) * unit, rng.choice([0, 0.26, 0.785, 1.3])
    u, v = (x * math.cos(angle) + y * math.sin(angle)), (y * math.cos(angle) - x * math.sin(angle))
    wave = np.cos(2 * math.pi * u / pitch) * (np.cos(2 * math.pi * v / pitch) if kind == "dots" else 1)
    return 1 / (1 + np.exp(-(grey * 2 - 1 + wave * 0.95) * 6))


def photo(rng, noise, w, h, unit):
    grey = clouds(noise, w, h, rng.choice([2, 3, 6, 12]))
    for _ in range(rng.randint(0, 9)):  # things, each with a surface of its own
        shape, at = np.zeros((h, w), np.uint8), (rng.randrange(w), rng.randrange(h))
        if rng.random() < 0.5:
            axes = rng.randint(2, max(3, w // 3)), rng.randint(2, max(3, h // 3))
            cv2.ellipse(shape, at, axes, rng.uniform(0, 180), 0, 360, 255, -1)
        else:
            corners = [(at[0] + rng.gauss(0, w / 5), at[1] + rng.gauss(0, h / 5)) for _ in range(rng.randint(3, 7))]
            cv2.fillPoly(shape, [np.int32(corners)], 255)
        grey = np.where(shape > 0, rng.random() * 0.8 + 0.3 * clouds(noise, w, h, rng.choice([2, 8, 20])), grey)
    grey = ((grey - 0.5) * rng.uniform(0.7, 2) + rng.uniform(0.25, 0.7)).clip(0, 1)
    return halftone(rng, noise, grey.astype(np.float32), unit)


def hatched(rng, noise, w, h, unit):
    """A ground of lines, crosses, waves or dots."""
    y, x = np.mgrid[0:h, 0:w].astype(np.float32) / unit
    pitch, angle, thin = rng.uniform(1.5, 9), rng.uniform(0, math.pi), rng.uniform(0.5, 0.95)
    u, v = x * math.cos(angle) + y * math.sin(angle), y * math.cos(angle) - x * math.sin(angle)
    kind = rng.choice(["lines", "crosses", "waves", "dots"])
    if kind == "waves":
        u = u + pitch * np.sin(v / pitch)
    one, other = np.cos(2 * math.pi * u / pitch), np.cos(2 * math.pi * v / pitch)
    value = {"crosses": np.maximum(one, other), "dots": np.minimum(one, other)}.get(kind, one)
    return (1 / (1 + np.exp((thin - value) * 3 * pitch))) * np.float32(rng.uniform(0.3, 1))


def chart(rng, noise, w, h, unit):
    ink, wide = np.zeros((h, w), np.float32), max(1, round(rng.uniform(0.4, 1.5) * unit))
    kind, count = rng.choice(["bars", "bars", "ways", "pie", "boxes"]), rng.randint(3, 14)
    if kind == "pie":
        middle, r = (w // 2, h // 2), min(w, h) // 2 - 2
        angles = np.cumsum([0, *(rng.uniform(0.2, 1) for _ in range(count))])
        for start, end in zip(angles, angles[1:]):
            slice_ = np.zeros((h, w), np.uint8)
            cv2.ellipse(slice_, middle, (r, r), 0, 360 * start / angles[-1], 360 * end / angles[-1], 255, -1)
            ink[slice_ > 0] = (hatched(rng, noise, w, h, unit) if rng.random() < 0.3 else np.full((h, w), rng.random()))[slice_ > 0]
        cv2.circle(ink, middle, r, 1, wide)
        return ink
    if kind == "boxes":
        spots = [(rng.randrange(w), rng.randrange(h)) for _ in range(count)]
        for one, other in zip(spots, spots[1:]):
            cv2.arrowedLine(ink, one, other, 1, wide, cv2.LINE_AA, 0, 0.1)
        for x, y in spots:
            half = int(rng.uniform(4, 30) * unit), int(rng.uniform(4, 14) * unit)
            corners = (x - half[0], y - half[1]), (x + half[0], y + half[1])
            cv2.rectangle(ink, *corners, rng.choice([0, 0, 0.2]), -1)
            cv2.rectangle(ink, *corners, 1, wide)
        return ink
    for y in np.linspace(1, h - 2, rng.randint(2, 8)).astype(int) if rng.random() < 0.7 else ():
        cv2.line(ink, (0, y), (w, y), rng.uniform(0.2, 0.7), 1)
    if kind == "bars":
        fills = [hatched(rng, noise, w, h, unit) if rng.random() < 0.4 else np.full((h, w), rng.random(), np.float32)
                 for _ in range(rng.randint(1, 3))]
        step = w / count
        for n in range(count):
            left, right, top = int(n * step), int((n + rng.uniform(0.5, 0.9)) * step), rng.randrange(h)
            ink[top:, left:right] = fills[n % len(fills)][top:, left:right]
            cv2.rectangle(ink, (left, top), (right, h), 1, wide)
    for _ in range(rng.randint(0 if kind == "bars" else 1, 4)):
        points = [(int(x), rng.randrange(h)) for x in np.linspace(0, w, count)]
        cv2.polylines(ink, [np.int32(points)], False, 1, wide, cv2.LINE_AA)
        for point in points if rng.random() < 0.5 else ():
            cv2.circle(ink, point, 2 * wide, 1, rng.choice([-1, 1]))
    cv2.line(ink, (1, 0), (1, h), 1, wide)
    cv2.line(ink, (0, h - 2), (w, h - 2), 1, wide)
    return ink


def plan(rng, noise, w, h, unit):
    """Contours, roads and borders of a map, or the lines of a drawing."""
    ink, wide = np.zeros((h, w), np.float32), max(1, round(rng.uniform(0.3, 1) * unit))
    if rng.random() < 0.6:
        ground = clouds(noise, w, h, rng.choice([2, 4, 7]))
        for level in np.linspace(0.2, 0.8, rng.randint(2, 9)):
            edges = cv2.findContours((ground > level).astype(np.uint8), cv2.RETR_LIST, cv2.CHAIN_APPROX_NONE)[0]
            cv2.drawContours(ink, edges, -1, rng.uniform(0.4, 1), wide)
    for _ in range(rng.randint(1, 12)):
        way, dark = curve(rng, w, h, rng.randint(3, 9)), rng.uniform(0.5, 1)
        for n in range(0, len(way) - 4, 4) if rng.random() < 0.3 else ():  # dashed
            cv2.line(ink, way[n].tolist(), way[n + 2].tolist(), dark, wide, cv2.LINE_AA)
        else:
            cv2.polylines(ink, [way], False, dark, wide * rng.randint(1, 3), cv2.LINE_AA)
    for _ in range(rng.randint(0, 20)):
        at = rng.randrange(w), rng.randrange(h)
        cv2.circle(ink, at, int(rng.uniform(1, 6) * unit), 1, rng.choice([-1, wide]))
    return ink


def code(rng, noise, w, h, unit):
    """A bar code or a square one."""
    cell = max(1, round(rng.uniform(0.5, 2) * unit))
    if rng.random() < 0.5:
        bars = (noise.random((1, w // cell + 1)) < 0.5).astype(np.float32)
        return cv2.resize(bars, None, fx=cell, fy=h, interpolation=cv2.INTER_NEAREST)[:h, :w]
    side = min(w, h) // cell + 1
    cells = (noise.random((side, side)) < 0.5).astype(np.float32)
    for y, x in ((0, 0), (0, side - 7), (side - 7, 0)) if side > 20 else ():
        cells[y : y + 7, x : x + 7] = np.pad(np.pad(np.ones((3, 3)), 1), 1, constant_values=1)
    return cv2.resize(cells, None, fx=cell, fy=cell, interpolation=cv2.INTER_NEAREST)[:h, :w]


def icon(rng, noise, w, h, unit):
    """A sign that is no letter: an arrow, a star, a telephone."""
    picture = Image.new("L", (w, h))
    font = ImageFont.truetype(rng.choice(ICON_FONTS), max(6, int(0.9 * min(w, h))), layout_engine=ImageFont.Layout.BASIC)
    count = max(1, int(w / font.size / 1.1)) if rng.random() < 0.6 else 1  # alone, or a border of them
    ImageDraw.Draw(picture).text((w / 2, h / 2), rng.choice(ICONS) * count, 255, font, anchor="mm")
    return np.asarray(picture, np.float32) / 255


def logo(rng, noise, w, h, unit):
    """Flat shapes laid over each other."""
    ink, side = np.zeros((h, w), np.float32), min(w, h)
    for n in range(rng.randint(2, 7)):
        middle, size = (w // 2 + int(rng.gauss(0, side / 9)), h // 2 + int(rng.gauss(0, side / 9))), side * rng.uniform(0.1, 0.48)
        dark, wide = rng.choice([1, 1, 0, 0.5]) if n else 1, rng.choice([-1, max(1, int(rng.uniform(0.5, 4) * unit))])
        kind, turn = rng.choice(["circle", "arc", "corners", "star"]), rng.uniform(0, 360)
        if kind in ("circle", "arc"):
            end = 360 if kind == "circle" else rng.uniform(60, 300)
            cv2.ellipse(ink, middle, (int(size), int(size * rng.uniform(0.4, 1))), turn, 0, end, dark, wide, cv2.LINE_AA)
            continue
        corners = rng.randint(3, 6) * (2 if kind == "star" else 1)
        reach = [size * (0.45 if kind == "star" and k % 2 else 1) for k in range(corners)]
        points = [(middle[0] + r * math.cos(turn + 2 * math.pi * k / corners), middle[1] + r * math.sin(turn + 2 * math.pi * k / corners))
                  for k, r in enumerate(reach)]
        cv2.fillPoly(ink, [np.int32(points)], dark, cv2.LINE_AA)
    return ink


def worn_page(rng, noise, grey, unit):
    """Holes of a binder, staples, creases, dark edges and blots, each on some of the pages."""
    h, w = grey.shape
    if rng.random() < 0.25:
        x, size, dark = rng.uniform(0.02, 0.07) * w, int(rng.uniform(5, 9) * unit), rng.uniform(0, 120)
        if rng.random() < 0.3:  # paper for printers that drew it along by them
            spots = np.arange(rng.uniform(0, 0.03) * h, h, 36 * unit)
        else:
            spots = [rng.uniform(0.3, 0.4) * h, rng.uniform(0.6, 0.7) * h]
        for y in spots:
            cv2.circle(grey, (int(x), int(y)), size, dark, rng.choice([-1, -1, max(1, int(unit))]))
    for _ in range(rng.choice([0, 0, 1, 2])):  # a staple and its shade
        x, y, turn = rng.uniform(0.01, 0.2) * w, rng.uniform(0.01, 0.08) * h, rng.uniform(0, 3.1)
        dx, dy = 14 * unit * math.cos(turn), 14 * unit * math.sin(turn)
        for shift in (0, int(1.5 * unit)):
            ends = (int(x), int(y) + shift), (int(x + dx), int(y + dy) + shift)
            cv2.line(grey, *ends, rng.uniform(0, 160), max(1, int(unit)), cv2.LINE_AA)
    for _ in range(rng.choice([0, 0, 0, 1, 3])):
        way = curve(rng, w, h, rng.randint(2, 6), 0.2)
        cv2.polylines(grey, [way], False, rng.uniform(60, 210), max(1, int(rng.uniform(0.3, 1.5) * unit)), cv2.LINE_AA)
    if rng.random() < 0.3:  # the lid of the copier stood open
        edge = int(rng.uniform(2, 22) * unit)
        band = rng.choice([grey[:, :edge], grey[:, -edge:], grey[:edge], grey[-edge:]])
        band[:] = noise.normal(rng.uniform(20, 120), rng.uniform(10, 60), band.shape)
    for _ in range(rng.choice([0, 0, 2, 12])):
        at, axes = (rng.randrange(w), rng.randrange(h)), [max(1, int(rng.uniform(0.3, 5) * unit)) for _ in "ab"]
        cv2.ellipse(grey, at, axes, rng.uniform(0, 180), 0, 360, rng.uniform(0, 180), -1, cv2.LINE_AA)


DRAWINGS = {photo: 5, chart: 4, plan: 3, hatched: 2, code: 2, icon: 3, logo: 3}


def drawing(rng, noise, w, h, unit):
    draw = rng.choices(list(DRAWINGS), list(DRAWINGS.values()))[0]
    return draw(rng, noise, max(8, int(w)), max(8, int(h)), unit)
