#!/usr/bin/env python3
"""Joins and splits PDF files, side by side with qpdf, in one run.

Usage: pdf_tools.py BUILD_FOLDER FILE.pdf...     (build the target write_pdf first)

The files are repeated until they have 500 pages. Each time is the best of five turns, taken
alternately, so that other work on the machine weighs on both.
"""
import os
import subprocess
import sys
import tempfile
import time


def pages_of(path):
    return int(subprocess.run(["qpdf", "--show-npages", path], capture_output=True, text=True).stdout)


def seconds(command):
    start = time.perf_counter()
    code = subprocess.run(command, stderr=subprocess.DEVNULL).returncode
    if code not in (0, 3):  # qpdf says 3 when it warns
        sys.exit(f"{command[0]} failed: {code}")
    return time.perf_counter() - start


def compare(name, ours, theirs, other="qpdf"):
    ours_out, theirs_out = ours[1], theirs[-1]
    times = [(seconds(ours), seconds(theirs)) for _ in range(5)]
    mine, yours = min(t[0] for t in times), min(t[1] for t in times)
    sizes = [os.path.getsize(out) / 1e6 for out in (ours_out, theirs_out)]
    clean = subprocess.run(["qpdf", "--check", ours_out], capture_output=True).returncode == 0
    print(f"{name:24} ours {mine:6.2f} s {sizes[0]:7.2f} MB   {other} {yours:6.2f} s {sizes[1]:7.2f} MB   "
          f"{mine / yours:4.2f} times as long   {'clean' if clean else 'DAMAGED'}")


def main():
    if len(sys.argv) < 3:
        sys.exit(__doc__)
    writer, files = os.path.join(sys.argv[1], "write_pdf"), sys.argv[2:]
    joined, pages = [], 0
    counts = {path: pages_of(path) for path in files}
    while pages < 500:
        for path in files:
            joined.append(path)
            pages += counts[path]
    with tempfile.TemporaryDirectory() as folder:
        ours, theirs = os.path.join(folder, "ours.pdf"), os.path.join(folder, "theirs.pdf")
        # Copies, as a reader of one file could reuse what it knows.
        copies = []
        for i, path in enumerate(joined):
            copies.append(os.path.join(folder, f"{i}.pdf"))
            with open(path, "rb") as source, open(copies[-1], "wb") as copy:
                copy.write(source.read())
        compare(f"join {pages} pages", [writer, ours, "0", "0", *copies],
                ["qpdf", "--empty", "--pages", *copies, "--", theirs])
        largest = max(files, key=lambda path: counts[path])
        compare(f"one page of {counts[largest]}", [writer, ours, "0", "1", largest],
                ["qpdf", "--empty", "--pages", largest, "1", "--", theirs])


if __name__ == "__main__":
    main()
