#!/usr/bin/env python3
"""Compares the compression of colour scans with Ghostscript's /ebook, side by side.

    cmake --build --preset dev --target compress_pdf
    /usr/bin/python3 benchmarks/pdf_compression.py [--pages 8] [--keep FOLDER]

Draws colour scans at 300 dpi with seals and signatures, brings them below 5 MB and prints seconds
(the best of several runs that take turns), size, and how steep the edges of letters still are. Needs
what whole_run.py draws with, ghostscript and poppler-utils.
"""
import argparse
import io
import pathlib
import random
import subprocess
import tempfile
import time

import numpy as np
from PIL import Image, ImageDraw, ImageFilter

from whole_run import DPI, HEIGHT, ROOT, WIDTH, draw_page

LIMIT = 5_000_000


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


def main():
    options = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    options.add_argument("--pages", type=int, default=8)
    options.add_argument("--runs", type=int, default=5)
    options.add_argument("--keep", type=pathlib.Path, help="leave the files in this folder")
    options = options.parse_args()
    with tempfile.TemporaryDirectory() as temporary:
        folder = options.keep or pathlib.Path(temporary)
        folder.mkdir(exist_ok=True)
        scans, ours, theirs = (folder / name for name in ("scans.pdf", "lumora.pdf", "ebook.pdf"))
        rng = random.Random(8)
        first, *others = [colour_scan(rng) for _ in range(options.pages)]
        first.save(scans, save_all=True, append_images=others, resolution=DPI, quality=92)
        commands = {
            ours: [ROOT / "build/dev/compress_pdf", scans, ours, str(LIMIT)],
            theirs: ["gs", "-q", "-dNOPAUSE", "-dBATCH", "-sDEVICE=pdfwrite", "-dPDFSETTINGS=/ebook",
                     f"-sOutputFile={theirs}", scans],
        }
        seconds = {output: [] for output in commands}
        for _ in range(options.runs):
            for output, command in commands.items():
                start = time.monotonic()
                subprocess.run(command, check=True)
                seconds[output].append(time.monotonic() - start)
        before = slopes(scans)
        letters = before > np.percentile(before, 97)
        print(f"{options.pages} scans, {scans.stat().st_size / 1e6:.1f} MB")
        for output in commands:
            edges = slopes(output)[letters].mean() / before[letters].mean()
            print(f"{output.stem:8} {min(seconds[output]):6.2f} s {output.stat().st_size / 1e6:6.2f} MB"
                  f"   edges {edges:.2f}")


if __name__ == "__main__":
    main()
