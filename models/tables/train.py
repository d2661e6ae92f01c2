"""Trains the table network on the pictures that tables.draw made.

    python3 -m tables.train FOLDER... MODEL.pt [--minutes 35] [--workers 5] [--start OLD.onnx --rate 7e-4]
"""
import math

import cv2
import numpy as np
import torch
from torch.nn import functional

from shared.training import Task, levels, run
from tables.network import PLACES, SIDE, STEP, Network, read_weights


def upright(angle, width, height):
    """The matrix from a place in the straightened picture to one in the given picture.

    The straight picture is a little smaller, so that no corner is lost."""
    zoom, middle = 1 + abs(math.sin(angle)), np.array([width / 2, height / 2])
    turn = np.array([[math.cos(angle), -math.sin(angle)], [math.sin(angle), math.cos(angle)]]) * zoom
    return np.concatenate([turn, (middle - turn @ middle)[:, None]], 1), zoom


def load(table, rng):
    """A training picture [488, 488, 3], straightened with a small error, and its boundaries."""
    image = cv2.imread(table["file"])  # the planes are blue, green, red, as the program hands them in
    h, w = image.shape[:2]
    angle = table["angle"] + math.radians(rng.gauss(0, 0.25 if rng.random() < 0.1 else 0.06))
    matrix, zoom = upright(angle, w, h)
    xs, ys = (np.array(table["xs"]) - w / 2) / zoom + w / 2, (np.array(table["ys"]) - h / 2) / zoom + h / 2
    if rng.random() < 0.5:
        sx = rng.uniform(0.82, 1) if w > 400 else rng.uniform(0.85, min(1.25, SIDE / w))
        sy = rng.uniform(0.82, 1) if h > 400 else rng.uniform(0.85, min(1.25, SIDE / h))
        matrix[:, :2] = matrix[:, :2] / [sx, sy]
        xs, ys = xs * sx, ys * sy
    if rng.random() < 0.4:
        image = np.repeat(cv2.cvtColor(image, cv2.COLOR_BGR2GRAY)[..., None], 3, 2)
    image = cv2.LUT(np.ascontiguousarray(image), levels(rng)[None])
    # Pixel centres lie at one half.
    matrix[:, 2] += matrix[:, :2] @ [0.5, 0.5] - 0.5
    return cv2.warpAffine(image, matrix, (SIDE, SIDE), flags=cv2.INTER_LINEAR | cv2.WARP_INVERSE_MAP), xs, ys


def heat(edges):
    """The wanted scores of the places on an axis: a small hill on every boundary."""
    at = (np.arange(PLACES) + 0.5) * STEP
    return np.exp(-(((at[:, None] - edges[None]) / STEP) ** 2) / 2).max(1).astype(np.float32)


def batch_of(tables, rng):
    rows, columns = max(len(t["ys"]) for t in tables), max(len(t["xs"]) for t in tables)
    images, ys, xs = (
        [],
        np.full((len(tables), rows), SIDE, np.float32),
        np.full((len(tables), columns), SIDE, np.float32),
    )
    heats, truth = np.zeros((2, len(tables), PLACES), np.float32), np.zeros(
        (len(tables), 3, rows - 1, columns - 1), np.float32
    )
    valid = np.zeros((len(tables), 1, rows - 1, columns - 1), np.float32)
    for n, table in enumerate(tables):
        image, x, y = load(table, rng)
        images.append(image)
        heats[0, n], heats[1, n] = heat(y), heat(x)
        shake = lambda edges: edges + np.array([rng.gauss(0, 0.8) for _ in edges])
        ys[n, : len(y)], xs[n, : len(x)] = shake(y), shake(x)
        valid[n, 0, : len(y) - 1, : len(x) - 1] = 1
        truth[n, 2, : table["head"]] = 1
        for r, c, tall, wide in table["cells"]:
            truth[n, 0, r : r + tall, c + 1 : c + wide] = 1
            truth[n, 1, r + 1 : r + tall, c : c + wide] = 1
    pictures = torch.from_numpy(np.stack(images)).permute(0, 3, 1, 2)
    return (pictures, *map(torch.from_numpy, (ys, xs, heats, truth, valid)))


def losses_of(model, tables, rng):
    images, ys, xs, heats, truth, valid = batch_of(tables, rng)
    with torch.autocast("cpu", torch.bfloat16):
        rows, columns, maps = model.maps(images)
        merges = model.merger(*maps, ys, xs, valid).float()
    axes = [
        functional.binary_cross_entropy_with_logits(a.float(), h, reduction="sum") / h.sum()
        for a, h in zip((rows, columns), heats)
    ]
    weight = valid * torch.tensor([1.0, 1.0, 0.3])[None, :, None, None]
    merge = functional.binary_cross_entropy_with_logits(merges, truth, reduction="none") * weight
    return {"rows": axes[0], "columns": axes[1], "merges": merge.sum() / valid.sum() * 4}


if __name__ == "__main__":
    run(Task(Network, read_weights, losses_of, 3), __doc__.split("\n")[0], 35, 6)
