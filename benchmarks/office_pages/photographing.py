"""Sheets photographed by hand: bent, seen a little from the side, on all kinds of desks."""
import cv2
import numpy as np

WAYS = ["dark", "white", "near", "dim", "book", "busy", "crumpled", "far", "night", "outside"]
KNOTS = 61  # of the grid in which the paper bends
FILL = {"near": (1.01, 1.03), "outside": (1.06, 1.09), "book": (1, 1.02), "far": (0.55, 0.7)}  # of the picture, by the paper
DESKS = [(60, 80, 110), (90, 90, 90), (40, 45, 50), (70, 95, 120)]


def stretched(noise, down, across, size):
    """Grain that changes smoothly over a picture of this width and height."""
    return cv2.resize(noise.normal(0, 1, (down, across)).astype(np.float32), size, interpolation=cv2.INTER_CUBIC)


def heights(way, rng, noise, x, y, gutter):
    """How far the paper stands off the desk, in widths of the picture."""
    if way == "book":
        return 0.05 * np.exp(-np.abs(x - gutter) / 0.12)
    along = x if rng.random() < 0.6 else y
    bend = rng.choice([-1, 1]) * rng.uniform(0.01, 0.035) * np.sin(np.pi * (along * rng.uniform(0.8, 1.6) + rng.random()))
    return bend + (0.006 * stretched(noise, 7, 5, x.shape[::-1]) if way == "crumpled" else 0)


def desk(way, rng, noise, width, height):
    if way == "white":
        return np.full((height, width, 3), rng.uniform(215, 245), np.float32)
    if way not in ("busy", "crumpled"):
        return np.float32(rng.choice(DESKS)) + 9 * stretched(noise, height // 3, 12, (width, height))[..., None]
    y, x = np.mgrid[0:height, 0:width].astype(np.float32)
    size = width / rng.uniform(5, 25)
    if rng.random() < 0.5:  # boards
        tone = 1 + 0.12 * noise.normal(0, 1, 40)[(x // size).astype(int)] + 0.09 * stretched(noise, height // 40, width // 3, (width, height))
        tone[x % size < width / 300] *= 0.45
        return np.float32(rng.choice([(60, 100, 150), (50, 80, 120), (110, 150, 190)])) * tone[..., None]
    one, other = (np.float32([rng.uniform(40, 230) for _ in range(3)]) for _ in range(2))  # a checked cloth
    check = ((x // size).astype(int) % 2 + (y // size).astype(int) % 2)[..., None] / 2
    return one * check + other * (1 - check)


def seen(x, y, z, aspect, rng):
    """Where the camera sees each knot."""
    tilt, pan, roll = rng.uniform(-0.25, 0.25), rng.uniform(-0.2, 0.2), np.radians(rng.uniform(-4, 4))
    x, y = x - 0.5, (y - 0.5) * aspect
    away = 2.2 * max(1, aspect / 1.5) + 1.5 * z + x * np.sin(pan) + y * np.sin(tilt)
    u, v = x * np.cos(pan) / away, y * np.cos(tilt) / away
    return u * np.cos(roll) - v * np.sin(roll), u * np.sin(roll) + v * np.cos(roll)


def places_on_paper(px, py, x, y, size):
    """For each pixel of the picture the place of the paper that shows there, or a far one."""
    maps = np.full((2, *size), -1e4, np.float32)
    for i in range(KNOTS - 1):
        for j in range(KNOTS - 1):
            cell = [(i, j), (i, j + 1), (i + 1, j + 1), (i + 1, j)]
            there, here = (np.float32([(a[knot], b[knot]) for knot in cell]) for a, b in ((px, py), (x, y)))
            x0, y0 = np.maximum(np.floor(there.min(0)).astype(int) - 1, 0)
            x1, y1 = np.minimum(np.ceil(there.max(0)).astype(int) + 2, size[::-1])
            if x0 >= x1 or y0 >= y1:
                continue
            inside = np.zeros((y1 - y0, x1 - x0), np.uint8)
            cv2.fillConvexPoly(inside, np.int32(np.round((there - (x0, y0)) * 16)), 1, shift=4)
            pixels = np.argwhere(inside)[:, ::-1].astype(np.float32) + np.float32((x0, y0))
            if len(pixels):
                found = cv2.perspectiveTransform(pixels[None], cv2.getPerspectiveTransform(there, here))[0]
                maps[:, y0:y1, x0:x1][:, inside.astype(bool)] = found.T
    return maps


def fold_shade(rng, away):
    """The light that is left where the pages of a book bend down to each other, by the way from the fold."""
    valley = np.exp(-np.abs(away) / rng.uniform(0.008, 0.03))
    slope = np.sign(away) * np.exp(-np.abs(away) / 0.1)
    return (1 - rng.uniform(0.15, 0.6) * valley) * (1 + rng.uniform(-0.12, 0.12) * slope)


def photographed(way, rng, noise, image, beside=None):
    """`beside` is the next page of a book, most of which the edge of the picture cuts off."""
    height, width = image.shape[:2]
    left = rng.random() < 0.5  # the page of a book that is meant
    if way == "book":
        beside = cv2.resize(beside, (width, height), interpolation=cv2.INTER_AREA)
        image = np.hstack([image, beside] if left else [beside, image])
    full = image.shape[1]
    aspect = height / full
    y, x = np.mgrid[0:1:KNOTS * 1j, 0:1:KNOTS * 1j].astype(np.float32)
    u, v = seen(x, y, heights(way, rng, noise, x, y, 0.5), aspect, rng)
    side, fill = rng.randint(1600, 2400) * (1.4 if way == "book" else 1), rng.uniform(*FILL.get(way, (0.86, 0.94)))
    size = (int(side), int(side * 3 / 4)) if aspect > 1 else (int(side * 3 / 4), int(side))
    scale = fill * min(size[1] / np.ptp(u), size[0] / np.ptp(v))
    if way in ("near", "outside"):
        size = tuple(int(np.ptp(a) * scale / FILL[way][1]) for a in (v, u))
    px, py = (((a - (a.max() + a.min()) / 2) * scale + room / 2).astype(np.float32) for a, room in ((u, size[1]), (v, size[0])))
    maps = places_on_paper(px, py, x * full, y * height, size)
    shrink = np.ptp(px) / full
    soft = cv2.GaussianBlur(image, (0, 0), max(0.3, 0.45 / shrink)) if shrink < 1 else image
    sheet = cv2.remap(soft, *maps, cv2.INTER_LINEAR, borderMode=cv2.BORDER_CONSTANT).astype(np.float32)
    if way == "book":
        sheet *= fold_shade(rng, maps[0] / full - 0.5)[..., None]
    if way == "crumpled":  # folds catch the light
        sheet *= 1 + 0.08 * np.clip(stretched(noise, 9, 7, size[::-1]), -2, 2)[..., None]
    covered = (maps[0] > -1e3).astype(np.float32)
    paper, shade = cv2.GaussianBlur(covered, (0, 0), 0.7)[..., None], cv2.GaussianBlur(covered, (0, 0), size[1] / 120)[..., None]
    down, across = np.mgrid[0:1:size[0] * 1j, 0:1:size[1] * 1j].astype(np.float32) - 0.5
    angle = rng.uniform(0, 2 * np.pi)
    slope = np.cos(angle) * across + np.sin(angle) * down
    light = rng.uniform(0.72, 0.9) + rng.uniform(0.1, 0.3) * slope
    if rng.random() < 0.5:  # somebody's shadow
        light *= 1 - rng.uniform(0.15, 0.3) / (1 + np.exp(-30 * (slope + rng.uniform(-0.2, 0.2))))
    if way in ("dim", "night"):
        light *= rng.uniform(0.3, 0.45)
    picture = sheet * paper + desk(way, rng, noise, *size[::-1]) * (1 - 0.35 * shade) * (1 - paper)
    picture = cv2.GaussianBlur(picture * light[..., None] * np.float32([rng.uniform(0.85, 1), 0.97, 1]), (0, 0), rng.uniform(0.5, 0.8))
    if way == "book":
        edge = int(np.median(px[:, round((KNOTS - 1) * (rng.uniform(0.55, 0.85) if left else rng.uniform(0.15, 0.45)))]))
        picture = picture[:, :edge] if left else picture[:, edge:]
    grain = rng.uniform(2, 5) * (2 if way == "night" else 1)
    return np.clip(picture + noise.normal(0, grain, picture.shape), 0, 255).astype(np.uint8)
