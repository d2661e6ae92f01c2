"""Measures a detector on pages that layout.pages made.

    python3 -m layout.evaluate MODEL PAGES [--count 500] [--shift "..."]

MODEL is an exported .onnx (run with ONNX Runtime on one thread) or the weights of a training. For every
class it prints the boxes in the set, the average precision at an overlap of .5 and its mean over the overlaps
.5, .55 ... .95, then precision and recall at the score from which the program uses that class. The last line is
the --shift for layout.export that puts the best balance of the two at that score.
"""
import argparse
import random
import time

import cv2
import numpy as np
import torch

from layout.export import load
from layout.train import boxes_of
from shared.drawing import CLASSES
from shared.runtime import Runtime
from shared.training import MEAN, STD, read_index

USED_FROM = dict.fromkeys(CLASSES, 0.4) | dict(
    table=0.3, seal=0.3, image=0.45, chart=0.45, header_image=0.45, footer_image=0.45
)
OVERLAPS = np.arange(0.5, 0.96, 0.05)


def overlaps(box, others):
    low, high = np.maximum(box[:2], others[:, :2]), np.minimum(box[2:], others[:, 2:])
    common = (high - low).clip(0).prod(1)
    return common / ((box[2:] - box[:2]).prod() + (others[:, 2:] - others[:, :2]).prod(1) - common + 1e-9)


def match(rows, truth):
    """[class, score, hit at each of OVERLAPS] of every row: a true box is hit once, by the best row."""
    out = []
    free = np.ones((len(OVERLAPS), len(truth)), bool)
    for row in rows[np.argsort(-rows[:, 1], kind="stable")]:
        fit, hits = overlaps(row[2:], truth[:, 1:]) * (truth[:, 0] == row[0]), []
        for least, left in zip(OVERLAPS, free):
            hits.append(len(truth) > 0 and (fit * left).max() >= least)
            if hits[-1]:
                left[(fit * left).argmax()] = False
        out.append((row[0], row[1], *hits))
    return out


def average_precision(hits, count):
    hits = hits.cumsum()
    envelope = np.maximum.accumulate((hits / np.arange(1, len(hits) + 1))[::-1])[::-1]
    return float((np.diff(hits / count, prepend=0) * envelope).sum())


def main():
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    parser.add_argument("model")
    parser.add_argument("pages")
    parser.add_argument("--count", type=int, default=500)
    parser.add_argument("--shift", default="", help="only for weights: an exported model has its own")
    options = parser.parse_args()
    torch.set_num_threads(1)
    if options.model.endswith(".onnx"):
        run = Runtime(options.model, ["image", "scale_factor"], ["fetch_name_0"])
        model = lambda *inputs: run(*inputs)[0]
    else:
        network = load(options.model, options.shift)
        model = lambda *inputs: network(*map(torch.from_numpy, inputs)).numpy()
    found, counts, times, pages = [], np.zeros(len(CLASSES), int), [], read_index(options.pages)
    for page in random.Random(0).sample(pages, min(options.count, len(pages))):
        truth, image = boxes_of(page), (cv2.imread(page["file"])[..., ::-1] / np.float32(255) - MEAN) / STD
        image = np.ascontiguousarray(image.transpose(2, 0, 1)[None])
        begin = time.perf_counter()
        with torch.no_grad():
            rows = model(image, np.ones((1, 2), np.float32))
        times.append(time.perf_counter() - begin)
        found += match(rows, truth)
        counts += np.bincount(truth[:, 0].astype(int), minlength=len(CLASSES))
    found, results, shifts = np.array(found), [], {}
    for c, label in enumerate(CLASSES):
        if not counts[c]:
            continue
        own = found[found[:, 0] == c]
        own = own[np.argsort(-own[:, 1], kind="stable")]
        results.append([average_precision(own[:, 2 + n], counts[c]) for n in range(len(OVERLAPS))])
        hits = own[:, 2].cumsum()
        precision, recall = hits / np.arange(1, len(own) + 1), hits / counts[c]
        used = int((own[:, 1] >= USED_FROM[label]).sum())
        print(
            "%-16s %6d boxes   AP50 %.3f   AP50:95 %.3f   precision %.3f   recall %.3f"
            % (
                label,
                counts[c],
                results[-1][0],
                np.mean(results[-1]),
                precision[used - 1] if used else 0,
                recall[used - 1] if used else 0,
            )
        )
        if counts[c] >= 30 and len(own):
            best = own[(2 * precision * recall / (precision + recall + 1e-9)).argmax(), 1]
            logit = lambda p: np.log(p / (1 - p))
            shifts[label] = logit(USED_FROM[label]) - logit(best)
    print("mean over %d classes: AP50 %.3f   AP50:95 %.3f" % (len(results), np.mean(results, 0)[0], np.mean(results)))
    print("%.1f ms for a page (median)" % (np.median(times) * 1000))
    if shifts:  # too few boxes of a class: what suits most others
        usual = np.median(list(shifts.values()))
        print('--shift "%s"' % " ".join("%s=%.2f" % (label, shifts.get(label, usual)) for label in CLASSES))


if __name__ == "__main__":
    main()
