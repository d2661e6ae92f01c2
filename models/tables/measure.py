"""Measures an ONNX file on drawn tables, with ONNX Runtime.

    python3 -m tables.measure MODEL.onnx TABLES... [--count 600] [--look OUT.png]

Structure: similarity of the trees of table, head or body, row and cell with its spans, without text: 1 - edits / nodes of
the larger tree. An edit adds or removes a row or a cell, changes a cell's spans, or adds, removes or renames head or body.
Boxes: for every true cell the best overlap (intersection over union) with a found one. --look draws the twelve worst.
"""
import argparse
import functools
import math
import os
import time

import cv2
import numpy as np

from shared.runtime import Runtime
from shared.training import MEAN, STD, read_index
from tables.network import SIDE


def prepare(image):
    """A picture of any size, as BGR, in the form that the model takes."""
    h, w = image.shape[:2]
    scale = SIDE / max(h, w)
    if scale != 1:
        size = max(1, round(w * scale)), max(1, round(h * scale))
        image = cv2.resize(image, size, interpolation=cv2.INTER_AREA if scale < 1 else cv2.INTER_LINEAR)
    x = np.zeros((3, SIDE, SIDE), np.float32)
    x[:, : image.shape[0], : image.shape[1]] = ((image / 255.0 - MEAN) / STD).transpose(2, 0, 1)
    return x


def read_tokens(boxes, scores):
    """The sections of the table, (is it the head, rows of (row span, column span)), and the corners of the cells."""
    sections, corners, tokens = [], [], scores.argmax(1)
    for step, token in enumerate(tokens):
        if token == 49 and step:
            break
        if token in (1, 3):
            rows = []
            sections.append((token == 1, rows))
        elif token == 5:
            rows.append([])
        elif token in (7, 48):
            rows[-1].append((1, 1))
            corners.append(boxes[step].reshape(4, 2) * SIDE)
        elif 10 <= token <= 28:
            rows[-1][-1] = (rows[-1][-1][0], int(token) - 8)
        elif 29 <= token <= 47:
            rows[-1][-1] = (int(token) - 27, rows[-1][-1][1])
    return [(bool(head), tuple(map(tuple, rows))) for head, rows in sections], np.array(corners).reshape(-1, 4, 2)


def true_sections(table):
    rows = [[] for _ in table["ys"][1:]]
    for r, _, tall, wide in table["cells"]:
        rows[r].append((tall, wide))
    rows = tuple(map(tuple, rows))
    return [s for s in ((True, rows[: table["head"]]), (False, rows[table["head"] :])) if s[1]]


def align(a, b, size, change):
    """The cheapest way to turn the list a into b when adding or removing costs the size."""
    cost = [0]
    for two in b:
        cost.append(cost[-1] + size(two))
    for one in a:
        new = [cost[0] + size(one)]
        for n, two in enumerate(b):
            new.append(min(cost[n] + change(one, two), cost[n + 1] + size(one), new[n] + size(two)))
        cost = new
    return cost[-1]


@functools.lru_cache(1 << 18)
def row_change(a, b):
    return 0 if a == b else align(a, b, lambda cell: 1, lambda one, two: one != two)


def similarity(a, b):
    size = lambda row: 1 + len(row)
    section = lambda s: 1 + sum(map(size, s[1]))
    flat = lambda t: [row for s in t for row in s[1]]
    edits = min(
        align(a, b, section, lambda one, two: (one[0] != two[0]) + align(one[1], two[1], size, row_change)),
        len(a) + len(b) + align(flat(a), flat(b), size, row_change),
    )
    return 1 - edits / (1 + max(sum(map(section, a)), sum(map(section, b))))


def true_corners(table, height, width):
    turn = np.array(
        [[math.cos(table["angle"]), -math.sin(table["angle"])], [math.sin(table["angle"]), math.cos(table["angle"])]]
    )
    middle, out = np.array([width / 2, height / 2]), []
    for r, c, tall, wide in table["cells"]:
        x0, x1, y0, y1 = table["xs"][c], table["xs"][c + wide], table["ys"][r], table["ys"][r + tall]
        out.append((np.array([[x0, y0], [x1, y0], [x1, y1], [x0, y1]]) - middle) @ turn.T + middle)
    return np.array(out)


def overlaps(true, found):
    if not len(found):
        return np.zeros(len(true))
    a, b = (np.concatenate([p.min(1), p.max(1)], 1) for p in (true, found))
    common = (np.minimum(a[:, None, 2:], b[None, :, 2:]) - np.maximum(a[:, None, :2], b[None, :, :2])).clip(0).prod(2)
    area = lambda p: (p[:, 2:] - p[:, :2]).prod(1)
    return (common / (area(a)[:, None] + area(b)[None] - common + 1e-6)).max(1)


def draw(image, corners, rows):
    """The picture with the found cells over it, those with spans in red."""
    sheet = np.full((SIDE, SIDE, 3), 124, np.uint8)
    sheet[: image.shape[0], : image.shape[1]] = image
    sheet = cv2.resize(sheet, None, fx=1.5, fy=1.5, interpolation=cv2.INTER_CUBIC)
    for points, spans in zip(corners, [cell for section in rows for row in section[1] for cell in row]):
        inner = points + (points.mean(0) - points).clip(-1, 1)
        cv2.polylines(
            sheet, [(inner * 1.5).round().astype(int)], True, (255, 120, 0) if spans == (1, 1) else (0, 0, 255), 1
        )
    return sheet


if __name__ == "__main__":
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    parser.add_argument("model")
    parser.add_argument("tables", nargs="+")
    parser.add_argument("--count", type=int, default=10**9)
    parser.add_argument("--look")
    options = parser.parse_args()
    run = Runtime(options.model, ["x"], ["fetch_name_0", "fetch_name_1"])
    results, empty, times = [], [], []
    for table in read_index(*options.tables)[: options.count]:
        image = cv2.imread(table["file"])
        x, begin = prepare(image), time.perf_counter()
        boxes, scores = (output[0] for output in run(x[None]))
        times.append(time.perf_counter() - begin)
        found, corners = read_tokens(boxes, scores)
        groups = [table["kind"], "merged" if any(c[2:] != [1, 1] for c in table["cells"]) else "plain", "all"]
        rows, columns = len(table["ys"]) - 1, len(table["xs"]) - 1
        lines = [row for s in found for row in s[1]]
        same = [len(lines) == rows, bool(lines) and sum(w for _, w in lines[0]) == columns]
        if table["kind"] == "none":
            empty.append(sum(map(len, lines)) < 4 or len(lines) < 2)
            continue
        results.append(
            (
                groups,
                similarity(true_sections(table), found),
                found == true_sections(table),
                *same,
                overlaps(true_corners(table, *image.shape[:2]), corners).mean(),
                table,
                corners,
                found,
            )
        )
    print("%-8s %6s %10s %7s %7s %8s %7s" % ("", "tables", "structure", "exact", "rows", "columns", "boxes"))
    for group in ("ruled", "half", "bare", "plain", "merged", "all"):
        part = np.array([r[1:6] for r in results if group in r[0]], float)
        if len(part):
            print("%-8s %6d %10.3f %7.3f %7.3f %8.3f %7.3f" % (group, len(part), *part.mean(0)))
    if empty:
        print("%d of %d pictures without a table give none" % (sum(empty), len(empty)))
    print("%.1f ms a table (median)" % (np.median(times) * 1000))
    if options.look:
        worst = sorted(results, key=lambda r: r[1])[:12]
        sheets = [draw(cv2.imread(r[6]["file"]), r[7], r[8]) for r in worst]
        cv2.imwrite(options.look, np.vstack([np.hstack(sheets[n : n + 4]) for n in range(0, len(sheets), 4)]))
        print(*["%s %.3f" % (os.path.basename(r[6]["file"]), r[1]) for r in worst], sep="\n")
