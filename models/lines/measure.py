"""Measures an exported reader on drawn lines: wrong letters in %, and that of the lines of numbers and codes alone.

    python3 -m lines.measure MODEL.onnx PACKETS [--faults]

--faults lists the lines that were misread, with the least certain letter of each.
"""
import argparse
import glob
import time

import cv2
import numpy as np
import onnx

from lines.alphabet import LETTERS
from lines.train import distance, read
from shared.runtime import Runtime


def decode(chances, letters):
    """The text of a line with its least certain letter; a blank between two letters parts them."""
    best, text, least, last = chances.argmax(-1), "", 1.0, 0
    for place, n in enumerate(best):
        if n and n != last:
            text += letters[n - 1]
            least = min(least, float(chances[place : place + 2, n].max()))
        last = n
    return " ".join(text.split()), least


def main():
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    parser.add_argument("model")
    parser.add_argument("packets")
    parser.add_argument("--faults", action="store_true")
    options = parser.parse_args()
    cv2.setNumThreads(1)
    model, exported = Runtime(options.model, ["image"], ["chances"]), onnx.load(options.model)
    letters = next(p.value for p in exported.metadata_props if p.key == "letters")
    height = exported.graph.input[0].type.tensor_type.shape.dim[2].dim_value
    wrong, total, times = {False: 0, True: 0}, {False: 0, True: 0}, []
    for picture, own, _ in sum((read(name, height) for name in sorted(glob.glob(options.packets + "/*.npz"))), []):
        text, begin = "".join(LETTERS[n - 1] for n in own), time.perf_counter()
        picture = np.pad(picture, ((0, 0), (0, -picture.shape[1] % 8)), constant_values=255)
        found, sure = decode(model(picture[None, None])[0][0], letters)
        times.append(time.perf_counter() - begin)
        codes = sum(c.isdigit() for c in text) > len(text) / 3
        wrong[codes] += distance(found, text)
        total[codes] += len(text)
        if options.faults and found != text:
            print("true   %s\nfound  %s  (%.2f)\n" % (text, found, sure))
    print(
        "%.2f %% of %d letters wrong, in codes %.2f %% of %d, %.1f ms a line (median)"
        % (
            100 * sum(wrong.values()) / sum(total.values()),
            sum(total.values()),
            100 * wrong[True] / max(1, total[True]),
            total[True],
            1000 * np.median(times),
        )
    )


if __name__ == "__main__":
    main()
