#!/usr/bin/python3
"""Draws papers with personal data in four forms, and notes where each letter of them stands.

    draw.py NAME FOLDER [--papers FILE] [--only PAPER] [--forms word] [--threads 4]

The set's name decides who the people are. Forms: a PDF as word processors write it, the same through PostScript, a
scan, a photograph.
"""
import argparse
import concurrent.futures
import copy
import functools
import importlib
import json
import random
import subprocess
import sys
import tempfile
from pathlib import Path

import cv2
import fitz
import numpy as np
from docx.shared import RGBColor
from PIL import Image

here = Path(__file__).parent
sys.path.insert(0, str(here.parent / "office_pages"))
import ageing
from draw import to_pdf
from paper import Paper
from people import EITHER, END, PERSONAL, People
from words import Words

SCANS = ["scan200", "scan300", "copy", "scan150", "streaks", "scan200", "fax"]
PHOTOGRAPHS = ["dark", "white", "busy", "crumpled", "near"]


class MarkedPaper(Paper):
    """Sets marked text in a black of its own, which nobody sees."""

    def write(self, paragraph, text, *arguments, **look):
        super().write(paragraph, text, *arguments, **look)
        kind = 0
        for run in paragraph.runs:
            pieces, own = [], ""
            for letter in run.text:
                if letter in (PERSONAL, EITHER, END):
                    pieces.append((own, kind))
                    own, kind = "", {PERSONAL: 1, EITHER: 2, END: 0}[letter]
                else:
                    own += letter
            pieces.append((own, kind))
            before = copy.deepcopy(run._r)
            for index, (own, mark) in enumerate([piece for piece in pieces if piece[0]] or [("", 0)]):
                if index:
                    element = copy.deepcopy(before)
                    run._r.addnext(element)
                    run = type(run)(element, paragraph)
                run.text = own
                red, green, blue = run.font.color.rgb or (0, 0, 0)
                if mark or run.font.color.rgb:
                    run.font.color.rgb = RGBColor(red, green, blue // 32 * 32 + 10 * mark)


def letters_of(page):
    """(letter, kind, box in shares of the page) in the order of the file, and an empty one between words."""
    width, height = page.rect.width, page.rect.height
    found = []
    for block in page.get_text("rawdict", flags=fitz.TEXT_PRESERVE_LIGATURES)["blocks"]:
        for line in block.get("lines", []):
            for span in line["spans"]:
                kind = round(span["color"] % 32 / 10) % 3
                for letter in span["chars"]:
                    x0, y0, x1, y1 = letter["bbox"]
                    found.append([letter["c"], kind, [x0 / width, y0 / height, x1 / width, y1 / height]])
            found.append(["", 0, None])
    return found


class Followed:
    """Carries the numbers of letters along while OpenCV bends the picture in which they stand."""

    def __init__(self, letters, size):
        self.numbers = np.zeros(size, np.float32)
        for number, (_, _, box) in enumerate(letters, 1):
            if box:
                x0, x1 = (round(x * size[1]) for x in box[::2])
                y0, y1 = (round(y * size[0]) for y in box[1::2])
                self.numbers[y0:y1, x0:x1] = number

    def __enter__(self):
        self.kept = {name: getattr(cv2, name) for name in ("warpAffine", "warpPerspective", "remap")}
        for name in self.kept:
            setattr(cv2, name, self.follow(name))
        return self

    def __exit__(self, *_):
        for name, own in self.kept.items():
            setattr(cv2, name, own)

    def follow(self, name):
        def call(image, *arguments, **options):
            if image.shape[:2] == self.numbers.shape:
                way = arguments[:2]
                nearest = {"interpolation" if name == "remap" else "flags": cv2.INTER_NEAREST}
                self.numbers = self.kept[name](self.numbers, *way, **nearest)
            return self.kept[name](image, *arguments, **options)

        return call

    def place(self, letters):
        height, width = self.numbers.shape
        rows, columns = np.nonzero(self.numbers)
        numbers = self.numbers[rows, columns].astype(int)
        low, high = np.full((len(letters) + 1, 2), 1e9), np.full((len(letters) + 1, 2), -1.0)
        places = np.column_stack([columns, rows])
        np.minimum.at(low, numbers, places)
        np.maximum.at(high, numbers, places + 1)
        share = np.array([width, height, width, height])
        boxes = (np.hstack([low, high]) / share).round(5).tolist()
        return [[letter, kind, boxes[i] if high[i][0] > 0 else None] for i, (letter, kind, _) in enumerate(letters, 1)]


def age(paper_pdf, letters, ways, rng, out):
    """The pages as pictures in one PDF; returns where the letters went."""
    pictures, placed = [], []
    for number, (page, own) in enumerate(zip(fitz.open(paper_pdf), letters)):
        way = ways[number % len(ways)]
        dpi = ageing.DPI.get(way, 200)
        pixels = page.get_pixmap(dpi=dpi)
        image = np.frombuffer(pixels.samples, np.uint8).reshape(pixels.height, pixels.width, -1)[:, :, ::-1].copy()
        with Followed(own, image.shape[:2]) as followed:
            image, ending = ageing.aged(way, rng, image)
        placed.append(followed.place(own))
        picture = Image.fromarray(image if image.ndim == 2 else image[:, :, ::-1])
        if ending == ".jpg":  # messengers make them small
            with tempfile.NamedTemporaryFile(suffix=".jpg") as file:
                picture.save(file.name, quality=rng.randint(60, 85))
                picture = Image.open(file.name).copy()
        pictures.append((picture, picture.width / 8.27))
    (first, resolution), *others = pictures
    first.save(out, resolution=resolution, save_all=True, append_images=[picture for picture, _ in others], quality=90)
    return placed


def draw(names, papers, seed, out, forms):
    with tempfile.TemporaryDirectory() as folder:
        for name in names:
            rng = random.Random(f"{seed} {name}")
            paper = MarkedPaper(rng, 1)
            papers_of(papers)[name](paper, People(rng), Words(rng))
            paper.document.save(f"{folder}/{name}.docx")
        to_pdf([f"{folder}/{name}.docx" for name in names], folder)
        for number, name in enumerate(names):
            rng, pdf = random.Random(f"{seed} {name} age"), f"{folder}/{name}.pdf"
            letters = [letters_of(page) for page in fitz.open(pdf)]
            (out / f"{name}.word.pdf").write_bytes(Path(pdf).read_bytes())
            if forms == "word":
                (out / f"{name}.word.json").write_text(json.dumps(letters, ensure_ascii=False))
                continue
            subprocess.run(["pdftops", pdf, f"{folder}/own.ps"], check=True)
            subprocess.run(["ps2pdf", f"{folder}/own.ps", out / f"{name}.ps.pdf"], check=True)
            scan, photograph = rng.randrange(len(SCANS)), rng.randrange(len(PHOTOGRAPHS))
            truth = {"word": letters, "ps": letters,
                     "scan": age(pdf, letters, [SCANS[scan]], rng, out / f"{name}.scan.pdf"),
                     "photo": age(pdf, letters, PHOTOGRAPHS[photograph:], rng, out / f"{name}.photo.pdf")}
            for form, pages in truth.items():
                (out / f"{name}.{form}.json").write_text(json.dumps(pages, ensure_ascii=False))


def papers_of(file):
    """The functions of a Python file that draw a paper, by their names."""
    sys.path.insert(0, str(file.parent))
    module = importlib.import_module(file.stem)
    return {name: made for name, made in vars(module).items()
            if name[0] != "_" and callable(made) and made.__module__ == module.__name__}


def main():
    options = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    options.add_argument("name")
    options.add_argument("folder", type=Path)
    options.add_argument("--papers", type=Path, default=here / "papers.py", help="with a function for each paper")
    options.add_argument("--only", help="one paper")
    options.add_argument("--forms", choices=["all", "word"], default="all")
    options.add_argument("--threads", type=int, default=4)
    options = options.parse_args()
    out = options.folder / options.name
    out.mkdir(parents=True, exist_ok=True)
    names = [options.only] if options.only else list(papers_of(options.papers))
    parts = [part for start in range(options.threads) if (part := names[start::options.threads])]
    with concurrent.futures.ProcessPoolExecutor(options.threads) as pool:
        own = functools.partial(draw, papers=options.papers, seed=options.name, out=out, forms=options.forms)
        list(pool.map(own, parts))


if __name__ == "__main__":
    main()
