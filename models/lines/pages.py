"""Measures the reading of whole pages on born-digital files, whose text is known and whose fonts are those of real documents.

    python3 -m lines.pages draw FOLDER PDF... [--dpi N]    the first pages of each, printed and scanned
    read_page READ FOLDER/*.png                            (benchmarks/read_page.cpp)
    python3 -m lines.pages score FOLDER READ [--faults]

Needs pdftoppm and pdftotext.
"""
import argparse
import difflib
import glob
import html
import json
import os
import re
import subprocess

import cv2
import numpy as np

from lines.alphabet import clean
from lines.train import distance

PAGES = 3  # of each file
SURE = 0.9  # below it the program shows a word for review


def scanned(noise, page, dpi):
    """Printed and laid on a good scanner."""
    grey = cv2.GaussianBlur(page, (0, 0), noise.uniform(0.5, 1) * dpi / 200)
    grey = 255 / (1 + np.exp((noise.uniform(110, 180) - grey.astype(np.float32)) * 0.03))
    grey = (grey + noise.normal(0, 3, grey.shape[:2])[..., None]).clip(0, 255).astype(np.uint8)
    quality = int(noise.integers(45, 80))
    return cv2.imdecode(cv2.imencode(".jpg", grey, [cv2.IMWRITE_JPEG_QUALITY, quality])[1], 1)


def draw(options):
    noise = np.random.default_rng(1)
    os.makedirs(options.folder, exist_ok=True)
    for file in options.files:
        name = os.path.join(options.folder, os.path.splitext(os.path.basename(file))[0])
        subprocess.run(["pdftoppm", "-r", str(options.dpi), "-l", str(PAGES), "-png", file, name], check=True)
        layer = subprocess.run(
            ["pdftotext", "-l", str(PAGES), "-bbox", file, "-"], check=True, capture_output=True, text=True
        ).stdout
        for page, picture in zip(layer.split("<page ")[1:], sorted(glob.glob(glob.escape(name) + "-*.png"))):
            words = re.findall(
                r'xMin="([\d.-]+)" yMin="([\d.-]+)" xMax="([\d.-]+)" yMax="([\d.-]+)">(.*?)</word>', page
            )
            scale = options.dpi / 72
            with open(picture[:-3] + "json", "w") as out:
                json.dump([[*(float(v) * scale for v in word[:4]), html.unescape(word[4])] for word in words], out)
            cv2.imwrite(picture, scanned(noise, cv2.imread(picture), options.dpi))


def lines_with_truth(words, read):
    """The lines read, each with the text that stands there."""
    found = [[] for _ in read]
    for x0, y0, x1, y1, text in words:
        x, y, near = (x0 + x1) / 2, y0 + 0.58 * (y1 - y0), []
        for n, line in enumerate(read):
            xs, ys = [p[0] for p in line["polygon"]], [p[1] for p in line["polygon"]]
            if min(xs) - 3 < x < max(xs) + 3 and min(ys) < y < max(ys):
                near.append((abs(y - min(ys) - 0.6 * (max(ys) - min(ys))), n))
        if near:
            found[min(near)[1]].append((x, text))
    for line, words_there in zip(read, found):
        text, own = clean(" ".join(t for _, t in sorted(words_there))), clean(line["text"]) or line["text"]
        # Where most differs the layout is at fault, or the file's own text.
        if text and "..." not in text and distance(text, own) < 0.35 * len(text):
            yield line, own, text


def score(options):
    wrong = letters = lines = total = 0
    doubted = {True: [], False: []}  # by whether the word is right
    for name in sorted(glob.glob(options.folder + "/*.json")):
        page = os.path.splitext(os.path.basename(name))[0]
        read = [json.loads(row) for row in open(os.path.join(options.read, page + ".jsonl"))]
        total += len(read)
        for line, own, text in lines_with_truth(json.load(open(name)), read):
            faults = distance(own, text)
            wrong, letters, lines = wrong + faults, letters + len(text), lines + 1
            words = [clean(word["text"]) for word in line["words"]]
            same = difflib.SequenceMatcher(None, words, text.split(), False).get_matching_blocks()
            right = {n for block in same for n in range(block.a, block.a + block.size)}
            for n, word in enumerate(line["words"]):
                doubted[n in right].append(word["confidence"] < SURE)
            if faults and options.faults:
                least = min(word["confidence"] for word in line["words"])
                print("%s\n  read  %s  (%.2f)\n  true  %s" % (page, own, least, text))
    print(
        "%.3f %% of %d letters wrong; %d of %d lines have a text that fits"
        % (100 * wrong / letters, letters, lines, total)
    )
    print(
        "below %.1f: %.2f %% of %d right words, %.0f %% of %d wrong ones"
        % (SURE, 100 * np.mean(doubted[True]), len(doubted[True]), 100 * np.mean(doubted[False]), len(doubted[False]))
    )


def run_part(doc, parts):
    """Runs what the command line asks for: one of the functions, each with its arguments and its options' defaults."""
    parser = argparse.ArgumentParser(description=doc.split("\n")[0])
    commands = parser.add_subparsers(required=True)
    for run, names, settings in parts:
        part = commands.add_parser(run.__name__)
        part.set_defaults(run=run)
        for name in names:
            part.add_argument(name, nargs="+" if name == "files" else None)
        for name, value in settings.items():
            part.add_argument("--" + name, default=value, **({"action": "store_true"} if value is False else {"type": type(value)}))
    options = parser.parse_args()
    options.run(options)


if __name__ == "__main__":
    run_part(__doc__, [(draw, ["folder", "files"], {"dpi": 200}), (score, ["folder", "read"], {"faults": False})])
