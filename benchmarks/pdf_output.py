#!/usr/bin/env python3
"""Joins, splits and compresses PDFs side by side with qpdf and Ghostscript, in one run.

    cmake --build --preset dev --target pdf_output
    /usr/bin/python3 benchmarks/pdf_output.py [FILE.pdf ...]

Joins 500 pages, takes one page out of eight, and brings eight colour scans at 300 dpi below 5 MB. The
programs take turns, so that other work on the machine weighs on both, and the best time of each counts.
On a busy machine go by the processor time: there it helps little to work on all cores at once.
Without files the pages to be joined are drawn. Needs what whole_run.py draws with, qpdf, ghostscript and
poppler-utils.
"""
import argparse
import io
import itertools
import pathlib
import random
import resource
import shutil
import subprocess
import tempfile
import time

import numpy as np
from PIL import Image, ImageDraw, ImageFilter

from whole_run import DPI, HEIGHT, ROOT, WIDTH, draw_page

OURS = ROOT / "build/dev/pdf_output"
LIMIT = 5_000_000
SCANS = 8


def colour_scan(rng):
    """Tinted paper that gets darker to one side, dark blue ink, a red seal, a pen's signature, noise."""
    ink = np.asarray(draw_page(rng)[0], np.float32)[..., None] / 255
    page = Image.fromarray((ink * (250, 247, 240) + (1 - ink) * (25, 25, 45)).astype(np.uint8))
    pen = ImageDraw.Draw(page)
    x, y = rng.uniform(1200, 1700), rng.uniform(2300, 2800)
    pen.ellipse((x, y, x + 430, y + 430), outline=(205, 40, 50), width=12)
    pen.ellipse((x + 60, y + 60, x + 370, y + 370), outline=(205, 40, 50), width=5)
    pen.line([(x + 9 * i, y + 200 + 90 * np.sin(i / 3) * np.cos(i / 11)) for i in range(70)], (30, 40, 170), 8)
    page = np.asarray(page.filter(ImageFilter.GaussianBlur(1)), np.float32)
    dice = np.random.default_rng(rng.getrandbits(32))
    noise = dice.normal(0, 4, (HEIGHT, WIDTH, 1)) + dice.normal(0, 2, (HEIGHT, WIDTH, 3))
    noise = sum(np.roll(noise, (i, j), (0, 1)) for i in (0, 1) for j in (0, 1)) / 2  # as large as a sensor's
    page = page + noise - np.linspace(0, 12, WIDTH)[None, :, None]
    return Image.fromarray(page.clip(0, 255).astype(np.uint8))


def slopes(pdf):
    picture = subprocess.run(["pdftoppm", "-r", str(DPI), "-l", "1", "-gray", pdf], stdout=subprocess.PIPE, check=True)
    along_y, along_x = np.gradient(np.asarray(Image.open(io.BytesIO(picture.stdout)), np.float32))
    return np.hypot(along_x, along_y)


def count_pages(pdf):
    return int(subprocess.run(["qpdf", "--warning-exit-0", "--show-npages", pdf], capture_output=True, check=True).stdout)


def processor_seconds():
    used = resource.getrusage(resource.RUSAGE_CHILDREN)
    return used.ru_utime + used.ru_stime


def compare(name, runs, ours, theirs):
    """Each a file and the command that writes it."""
    times, work = ({out: [] for out, _ in (ours, theirs)} for _ in range(2))
    for _ in range(runs):
        for out, command in (ours, theirs):
            start, before = time.monotonic(), processor_seconds()
            code = subprocess.run(command, stderr=subprocess.DEVNULL).returncode
            times[out].append(time.monotonic() - start)
            work[out].append(processor_seconds() - before)
            if code not in (0, 3):  # qpdf says 3 when it warns
                raise SystemExit(f"{command[0]} failed: {code}")
    damaged = subprocess.run(["qpdf", "--check", ours[0]], capture_output=True).returncode != 0
    print(f"{name}{'  DAMAGED' if damaged else ''}")
    for who, (out, command) in (("lumora", ours), (theirs[1][0], theirs)):
        print(f"    {who:8}{min(times[out]):7.2f} s{min(work[out]):7.2f} s of processors{out.stat().st_size / 1e6:8.2f} MB")
    print(f"    {min(times[ours[0]]) / min(times[theirs[0]]):.2f} times as long", flush=True)


def main():
    options = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    options.add_argument("files", nargs="*", type=pathlib.Path)
    options.add_argument("--runs", type=int, default=5)
    options = options.parse_args()
    with tempfile.TemporaryDirectory() as temporary:
        folder = pathlib.Path(temporary)
        scans, ours, theirs = (folder / name for name in ("scans.pdf", "ours.pdf", "theirs.pdf"))
        rng = random.Random(8)
        first, *others = [colour_scan(rng) for _ in range(SCANS)]
        first.save(scans, save_all=True, append_images=others, resolution=DPI, quality=92)

        # Copies, as a reader of one file could use again what it knows.
        copies, pages = [], 0
        for path in itertools.cycle(options.files or [scans]):
            copies.append(folder / f"{len(copies)}.pdf")
            shutil.copyfile(path, copies[-1])
            pages += count_pages(path)
            if pages >= 500:
                break
        compare(f"join {pages} pages", options.runs, (ours, [OURS, "pages", ours, "0", "0", *copies]),
                (theirs, ["qpdf", "--empty", "--pages", *copies, "--", theirs]))
        compare(f"one page of {SCANS}", options.runs, (ours, [OURS, "pages", ours, "2", "1", scans]),
                (theirs, ["qpdf", "--empty", "--pages", scans, "3", "--", theirs]))
        compare(f"{SCANS} scans of {scans.stat().st_size / 1e6:.1f} MB below {LIMIT / 1e6:.0f} MB", options.runs,
                (ours, [OURS, "shrink", ours, str(LIMIT), scans]),
                (theirs, ["gs", "-q", "-dNOPAUSE", "-dBATCH", "-sDEVICE=pdfwrite", "-dPDFSETTINGS=/ebook",
                          f"-sOutputFile={theirs}", scans]))
        before = slopes(scans)
        letters = before > np.percentile(before, 97)
        steepness = [slopes(out)[letters].mean() / before[letters].mean() for out in (ours, theirs)]
        print("    edges of letters as steep as before: lumora {:.2f}, gs {:.2f}".format(*steepness))


if __name__ == "__main__":
    main()
