"""Makes drawn pages look as a scanner, a fax or a telephone gives them."""
import math

import cv2
import numpy as np

from shared.drawing import SIDE


def scan(rng, page):
    """The drawn page as a scanner, a fax or a telephone gives it, shrunk to SIDE x SIDE, with its boxes."""
    noise = np.random.default_rng(rng.getrandbits(32))
    image, boxes = np.asarray(page.image), np.array(page.boxes, np.float32).reshape(-1, 5)
    h, w = image.shape[:2]
    clean = rng.random() < 0.35
    if not clean and rng.random() < 0.2:  # fax or black-and-white scan
        grey = cv2.cvtColor(image, cv2.COLOR_RGB2GRAY).astype(np.int16) + noise.integers(-25, 26, (h, w))
        image = np.repeat(((grey > rng.randint(120, 215)) * 255).astype(np.uint8)[..., None], 3, 2)
    # Skew, perspective, margins cut off or dark scanner bed: the page's corners in the picture.
    angle = 0 if clean else rng.choice([0, rng.gauss(0, 0.4), rng.gauss(0, 1.2)])
    zoom, shift = (1, 1), (0, 0)
    if rng.random() < 0.35:
        zoom = (rng.uniform(0.92, 1.1), rng.uniform(0.92, 1.1))
        shift = (rng.uniform(-0.03, 0.03), rng.uniform(-0.03, 0.03))
    corners = np.array([[-0.5, -0.5], [0.5, -0.5], [0.5, 0.5], [-0.5, 0.5]]) * [w, h]
    turn = np.array(
        [
            [math.cos(math.radians(angle)), math.sin(math.radians(angle))],
            [-math.sin(math.radians(angle)), math.cos(math.radians(angle))],
        ]
    )
    target = corners @ turn / [w, h] * zoom + shift + 0.5
    if not clean and rng.random() < 0.12:
        target += noise.uniform(-0.025, 0.025, (4, 2))
    target *= SIDE
    source = corners + [w / 2, h / 2]
    matrix = cv2.getPerspectiveTransform(source.astype(np.float32), target.astype(np.float32))
    if np.abs(target - np.array([[0, 0], [1, 0], [1, 1], [0, 1]]) * SIDE).max() > 0.5:
        # Shrink first (with averaging), then warp the small picture.
        small = cv2.resize(image, (SIDE * 2, SIDE * 2), interpolation=cv2.INTER_AREA)
        fit = matrix @ np.diag([w / SIDE / 2, h / SIDE / 2, 1])
        bed = rng.choice([(255, 255, 255), (250, 250, 250), (20, 20, 20), (60, 60, 60), (120, 110, 100)])
        up = np.diag([2.0, 2.0, 1.0])
        image = cv2.warpPerspective(small, up @ fit, (SIDE * 2, SIDE * 2), flags=cv2.INTER_LINEAR, borderValue=bed)
        image = cv2.resize(image, (SIDE, SIDE), interpolation=cv2.INTER_AREA)
    elif rng.random() < 0.3:
        image = cv2.resize(image, (SIDE, SIDE), interpolation=cv2.INTER_LINEAR)
    else:
        image = cv2.resize(image, (SIDE, SIDE), interpolation=cv2.INTER_AREA)
    if len(boxes):
        x0, y0, x1, y1 = boxes[:, 1:].T
        polygons = np.stack([x0, y0, x1, y0, x1, y1, x0, y1], 1).reshape(-1, 4, 2)
        moved = cv2.perspectiveTransform(polygons, matrix)
        boxes[:, 1:3], boxes[:, 3:] = moved.min(1), moved.max(1)
        whole = (boxes[:, 3] - boxes[:, 1]) * (boxes[:, 4] - boxes[:, 2])
        boxes[:, 1:] = boxes[:, 1:].clip(0, SIDE)
        seen = (boxes[:, 3] - boxes[:, 1]) * (boxes[:, 4] - boxes[:, 2])
        boxes = boxes[(seen > 0.3 * whole) & (seen > 6)]
    image = image.astype(np.float32)
    if not clean:
        if rng.random() < 0.1:  # the other side shows through
            back = cv2.GaussianBlur(image[:, ::-1], (0, 0), rng.uniform(0.5, 1.5))
            image -= (255 - back) * rng.uniform(0.04, 0.18)
        if rng.random() < 0.45:
            image[:] = cv2.cvtColor(image, cv2.COLOR_RGB2GRAY)[..., None]
        if rng.random() < 0.3:  # uneven light
            light = cv2.resize(
                noise.uniform(rng.uniform(0.6, 0.9), 1, (3, 3)).astype(np.float32),
                (SIDE, SIDE),
                interpolation=cv2.INTER_CUBIC,
            )
            image *= light[..., None]
        if rng.random() < 0.35:  # rough or creased paper
            cells = rng.randint(30, 160)
            rough = cv2.resize(
                noise.normal(0, rng.uniform(2, 8), (cells, cells)).astype(np.float32),
                (SIDE, SIDE),
                interpolation=cv2.INTER_CUBIC,
            )
            image += rough[..., None]
        if rng.random() < 0.2:  # the shadow of a book's fold
            shade = 1 - rng.uniform(0.2, 0.7) * np.exp(-np.arange(SIDE) / rng.uniform(15, 90))
            image *= (shade if rng.random() < 0.5 else shade[::-1])[None, :, None]
        if rng.random() < 0.15:  # specks
            for _ in range(rng.randint(5, 60)):
                cv2.circle(
                    image,
                    (rng.randint(0, SIDE), rng.randint(0, SIDE)),
                    rng.choice([0, 0, 1]),
                    (rng.uniform(20, 160),) * 3,
                    -1,
                )
        if rng.random() < 0.15:  # stains and show-through
            stain = cv2.resize(noise.random((9, 9), np.float32), (SIDE, SIDE), interpolation=cv2.INTER_CUBIC)
            image -= (stain.clip(0.6, 1) - 0.6)[..., None] * rng.uniform(20, 90)
        if rng.random() < 0.1:  # stripes of a dirty scanner
            for _ in range(rng.randint(1, 4)):
                x = rng.randint(0, SIDE - 3)
                image[:, x : x + rng.randint(1, 2)] -= rng.uniform(20, 140)
        if rng.random() < 0.15:
            edge = rng.randint(2, 14)
            image[:, :edge] = image[:, :edge] * rng.uniform(0.1, 0.6)
        if rng.random() < 0.3:
            image = cv2.GaussianBlur(image, (0, 0), rng.uniform(0.3, 0.9))
        low, high = rng.uniform(0, 70), rng.uniform(215, 255)
        image = low + image * (high - low) / 255
        image += noise.normal(0, rng.choice([0, 2, 5, 9]), image.shape[:2])[..., None]
    return image.clip(0, 255).astype(np.uint8), boxes
