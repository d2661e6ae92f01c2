#!/usr/bin/python3
"""Covers the personal data of a drawn set and tells what stays readable and what was covered for nothing.

    judge.py PROGRAM SET OUT [--threads 4]

OUT/report.txt lists every place; OUT holds the covered files and, for each with a fault, a picture of its page.
"""
import argparse
import concurrent.futures
import json
import subprocess
from pathlib import Path

import fitz
import numpy as np

DPI, BLACK = 100, 30  # the covers are nearly black


def shown(page):
    pixels = page.get_pixmap(dpi=DPI, colorspace=fitz.csGRAY)
    return np.frombuffer(pixels.samples, np.uint8).reshape(pixels.height, pixels.width)


def is_covered(picture, box):
    """Whether the middle of the letter is black from side to side."""
    height, width = picture.shape
    x0, y0, x1, y1 = box[0] * width, box[1] * height, box[2] * width, box[3] * height
    inset = 0.25 * (y1 - y0)
    top, left = int(y0 + inset), int(x0)
    part = picture[top:max(int(y1 - inset), top + 1), left:max(int(np.ceil(x1)), left + 1)]
    return part.size > 0 and (part <= BLACK).mean() > 0.7


def words_of(letters):
    """The letters of each word."""
    word = []
    for letter in [*letters, (" ", 0, None)]:
        if letter[0].strip() and letter[2]:
            word.append(letter)
        elif word:
            yield word
            word = []


def runs(words, wanted):
    """Neighbours for which `wanted` holds, as texts."""
    run = []
    for word in [*words, None]:
        if word and wanted(word):
            run.append(word.text)
        elif run:
            yield " ".join(run)
            run = []


class Word:
    """`kinds`: of its letters, 1 for personal ones and 2 for those that may be covered or not."""

    def __init__(self, letters, picture):
        self.text = "".join(letter for letter, _, _ in letters)
        spoken = [(kind, is_covered(picture, box)) for letter, kind, box in letters if letter.isalnum()]
        self.kinds = {kind for kind, _ in spoken}
        self.covered = np.mean([covered for _, covered in spoken] or [0])
        self.hidden = np.mean([covered for kind, covered in spoken if kind == 1] or [1])

    def is_readable(self):
        return self.hidden < 0.75 and len(self.text.strip(".,;:()-")) > 1

    def is_covered_for_nothing(self):
        return self.kinds == {0} and self.covered > 0.6

    def is_number_of_person(self):
        return 1 in self.kinds and sum(map(str.isdigit, self.text)) > 7


def judge(program, file, out):
    """(file, page, "readable" or "false", text) of each fault."""
    covered = out / file.name
    done = subprocess.run([program, "pdf", "clean", "--redact", "--out", covered, file], capture_output=True, text=True)
    if done.returncode:
        return [(file.stem, 0, "failed", done.stdout + done.stderr)]
    faults, pages = [], fitz.open(covered)
    printed = [letters for letters in json.loads(file.with_suffix(".json").read_text()) if letters]
    for number, letters in enumerate(printed):  # blank pages are cleaned away
        page = pages[number]
        picture = shown(page)
        words = [Word(own, picture) for own in words_of(letters)]
        own = [("readable", text) for text in runs(words, Word.is_readable)]
        own += [("false", text) for text in runs(words, Word.is_covered_for_nothing)]
        secret = {word.text.strip(".,;:()") for word in words if word.is_number_of_person()}
        own += [("readable", f"{word}, not seen") for word in page.get_text().split() if word.strip(".,;:()") in secret]
        if own:
            page.get_pixmap(dpi=DPI).save(out / f"{file.stem}.{number + 1}.png")
        faults += [(file.stem, number + 1, *fault) for fault in own]
    return faults


def main():
    options = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    options.add_argument("program", type=Path)
    options.add_argument("set", type=Path)
    options.add_argument("out", type=Path)
    options.add_argument("--threads", type=int, default=4)
    options = options.parse_args()
    options.out.mkdir(parents=True, exist_ok=True)
    files = sorted(options.set.glob("*.pdf"))
    with concurrent.futures.ThreadPoolExecutor(options.threads) as pool:
        found = pool.map(lambda file: judge(options.program.resolve(), file, options.out), files)
        faults = [fault for own in found for fault in own]
    count = lambda kind: sum(fault[2] == kind for fault in faults)
    pages = sum(len(json.loads(file.with_suffix(".json").read_text())) for file in files)
    lines = [f"{count('readable')} places readable, {count('false')} covered for nothing, {count('failed')} files "
             f"failed, on {pages} pages of {len(files)} files"]
    lines += [f"{what:8}  {name}  page {page}: {text}" for name, page, what, text in faults]
    (options.out / "report.txt").write_text("\n".join(lines) + "\n")
    print(lines[0])


if __name__ == "__main__":
    main()
