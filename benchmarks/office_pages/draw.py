#!/usr/bin/python3
"""Draws a set of aged office papers with their truth; the set's name decides everything.

    draw.py NAME FOLDER [--pages 74] [--rare] [--photographs] [--looks] [--kind KIND]
"""
import argparse
import concurrent.futures
import difflib
import json
import math
import random
import re
import subprocess
import tempfile
import unicodedata
import xml.etree.ElementTree as xml
from pathlib import Path

import cv2
import numpy as np

import ageing
from kinds import KINDS, RARE_KINDS
from looks import PLAIN, Look
from paper import Paper
from words import Words


def pdf_words(pdf):
    """The words of each page as (text, left, top, right, bottom) in points, by printed line."""
    page = subprocess.run(["pdftotext", "-bbox-layout", pdf, "-"], stdout=subprocess.PIPE, check=True).stdout.decode()
    page = re.sub(r'xmlns="[^"]*"|<!DOCTYPE[^>]*>|[\x00-\x08\x0b\x0c\x0e-\x1f]', "", page)
    sides = ("xMin", "yMin", "xMax", "yMax")
    boxed = lambda word: (unicodedata.normalize("NFC", word.text or ""), *(float(word.get(side)) for side in sides))
    return [[[boxed(word) for word in line.iter("word")] for line in sheet.iter("line")]
            for sheet in xml.fromstring(page).iter("page")]


def typed_part(part):
    """A part of a formula in one row, in brackets if it has several terms."""
    bare = part
    while "(" in bare:
        bare = re.sub(r"\([^()]*\)", "a", bare)
    return f"({part})" if re.search("(?<=.)[+−±/]", bare) else part


def typed_formula(formula):
    """As people type it: "{6//{x^2}+1}" is "6/(x²+1)"."""
    figures = {"^": str.maketrans("0123456789", "⁰¹²³⁴⁵⁶⁷⁸⁹"), "_": str.maketrans("0123456789", "₀₁₂₃₄₅₆₇₈₉")}

    def typed(group):
        group = group[1]
        if group[0] == "√":
            return "√" + typed_part(group[1:])
        return "/".join(map(typed_part, group.split("//"))) if "//" in group else re.sub(r"[\^_]", "", group)

    formula = re.sub(r"([\^_])(\d+)", lambda part: part[2].translate(figures[part[1]]), formula)
    while "{" in formula:
        formula = re.sub(r"{([^{}]*)}", typed, formula)
    return formula


def with_typed_formulas(lines, formulas):
    """The lines with each formula as one word: PDFs have its figures line by line."""
    letters = lambda text: sorted(re.sub(r"[{}√^_\s]|//", "", text))
    if formulas:  # whose parts can come behind the text below them
        lines = sorted(lines, key=lambda words: outline(words)[1])
    for formula in formulas:
        typed = typed_formula(formula)
        for start in range(len(lines)):
            ends = range(start + 1, min(start + 16, len(lines)) + 1)
            text = lambda end: "".join(word[0] for words in lines[start:end] for word in words)
            end = next((end for end in ends if letters(text(end)) == letters(formula)), None)
            if end:
                lines[start:end] = [[(typed, *outline([word for words in lines[start:end] for word in words]))]]
                break
    return lines


def printed_lines(lines):
    """Lines cut where a gap shows that two columns stand side by side."""
    found = []
    for words in lines:
        part = [words[0]]
        for before, word in zip(words, words[1:]):
            if word[1] - before[3] > 0.8 * (word[4] - word[2]):
                found.append(part)
                part = []
            part.append(word)
        found.append(part)
    return [{"text": " ".join(word[0] for word in part), "box": outline(part)} for part in found]


def outline(words):
    return [min(w[1] for w in words), min(w[2] for w in words), max(w[3] for w in words), max(w[4] for w in words)]


def where(text, lines, near=None):
    """The box of the printed words most like `text`: the lowest of equals, or the one close to the box `near`."""
    wanted = "".join(text.split()).lower()
    count, best = len(text.split()), (0, 0, None)
    rows = {}
    for words in lines:
        for word in words:
            rows.setdefault(round((word[2] + word[4]) / 8), []).append(word)
    for key, row in rows.items():
        row = sorted(row + rows.get(key + 1, []), key=lambda word: word[1])
        for size in range(max(1, count - 2), count + 2):
            for start in range(len(row) - size + 1):
                found = "".join(word[0] for word in row[start:start + size]).lower()
                if abs(len(found) - len(wanted)) > 0.4 * len(wanted):
                    continue
                box = outline(row[start:start + size])
                like = round(difflib.SequenceMatcher(None, wanted, found, False).ratio(), 2)
                if like > (0.6 if near else 0.72):
                    away = math.dist(box, near) / 1500 if near else 0
                    best = max(best, (like - away, box[3], box))
    return best[2]


def to_pdf(files, folder):
    """Word files to PDF by LibreOffice, with a profile of its own so that several can run."""
    with tempfile.TemporaryDirectory() as profile:
        office = ["soffice", f"-env:UserInstallation=file://{profile}", "--headless"]
        subprocess.run([*office, "--convert-to", "pdf", "--outdir", folder, *files], stdout=subprocess.DEVNULL,
                       stderr=subprocess.DEVNULL, check=True)


def typeset(names, seed, folder, dressed):
    """Sets every page, and sets those anew with less text that ran over their sheet."""
    papers, room = {}, {name: random.Random(f"{seed} {name} room").choice([1, 1.5, 2]) for name in names}
    todo = names
    while todo:
        for name in todo:
            rng = random.Random(f"{seed} {name}")
            look = Look(random.Random(f"{seed} {name} look")) if dressed else PLAIN
            papers[name] = Paper(rng, room[name], look)
            (KINDS | RARE_KINDS)[name.split(".")[1]](papers[name], Words(rng))
            papers[name].document.save(folder / f"{name}.docx")
        to_pdf([folder / f"{name}.docx" for name in todo], folder)
        todo = [name for name in todo if len(pdf_words(folder / f"{name}.pdf")) > 1 and room[name] > 0.2]
        for name in todo:
            room[name] *= 0.8
    return papers


def inked(image, ground, ink):
    """A black and white print in the colours of its paper and ink, given as red, green, blue."""
    ground, ink = (np.float32(color[::-1]) for color in (ground, ink))
    return (ink + image * (ground - ink) / 255).astype(np.uint8)


def signed(rng, image, dpi, signers, lines):
    """Puts pen and seal on the signature block; most often the last one who signs has the seal."""
    last = len(signers) - 1
    sealed, blocks = rng.choice([last, last, rng.randint(0, max(last, 0))]), []
    for index, signer in enumerate(signers):
        office, signer["box"] = where(signer["office"][-1], lines), where(signer["name"], lines)
        if office and signer["box"]:
            blocks.append([[side * dpi / 72 for side in box] for box in (office, signer["box"])] + [index == sealed])
    ageing.sign(rng, image, dpi, blocks)


def drawn(pdf, dpi):
    subprocess.run(["pdftoppm", "-r", f"{dpi}", "-singlefile", "-png", pdf, pdf.with_suffix("")], check=True)
    return cv2.imread(str(pdf.with_suffix(".png")))


def draw(names, seed, out, dressed):
    """Draws the pages `names`: their ageing by their name."""
    with tempfile.TemporaryDirectory() as folder:
        next_pages = {name: f"{name}.beside" for name, age in names.items() if age == "book"}
        papers = typeset([*names, *next_pages.values()], seed, Path(folder), dressed)
        for name, age in names.items():
            rng = random.Random(f"{seed} {name} {age}")
            pdf, dpi = Path(folder) / f"{name}.pdf", ageing.DPI.get(age, 200)
            paper = papers[name]
            lines = with_typed_formulas(pdf_words(pdf)[0], paper.formulas)
            image = drawn(pdf, dpi)
            sheet = [side * 72 / dpi for side in image.shape[1::-1]]
            if paper.ground != (255, 255, 255):
                image = inked(image, paper.ground, paper.ink)
            signed(rng, image, dpi, paper.signers, lines)
            if paper.look.sealed and paper.tables:
                ageing.seal_over(rng, image, dpi, where(max(paper.tables[0][-1], key=len), lines) or lines[-1][0][1:])
            beside = Path(folder) / f"{next_pages[name]}.pdf" if name in next_pages else None
            image, ending = ageing.aged(age, rng, image, beside and drawn(beside, dpi))
            cv2.imwrite(str(out / f"{name}.{age}{ending}"), image,
                        [cv2.IMWRITE_JPEG_QUALITY, rng.randint(55, 85)] if ending == ".jpg" else [])
            truth = {"sheet": sheet, "lines": printed_lines(lines), "texts": paper.texts, "tables": paper.tables,
                     "signers": paper.signers,
                     "beside": [word[0] for line in pdf_words(beside)[0] for word in line] if beside else []}
            (out / f"{name}.{age}.json").write_text(json.dumps(truth, ensure_ascii=False, indent=1))


def main():
    options = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    options.add_argument("name")
    options.add_argument("folder", type=Path)
    options.add_argument("--pages", type=int, help="as a rule two of each kind")
    options.add_argument("--rare", action="store_true", help="what offices meet now and then")
    options.add_argument("--photographs", action="store_true", help="taken by hand, in all ways by turns")
    options.add_argument("--looks", action="store_true", help="in colours, with tables without rules or below seals; clean or scanned")
    options.add_argument("--kind", help="only this kind, in all ageings by turns")
    options.add_argument("--threads", type=int, default=3)
    options = options.parse_args()
    out = options.folder / options.name
    out.mkdir(parents=True, exist_ok=True)
    kinds = sorted(RARE_KINDS if options.rare else KINDS)
    kinds = [options.kind] if options.kind else random.Random(options.name).sample(kinds, len(kinds))
    mild = ["screen", *ageing.MILD] if options.rare else ageing.MILD
    names = {}
    for index in range(options.pages or 2 * len(kinds)):
        turn, place = divmod(index, len(kinds))
        ages = ageing.HARSH if (place + turn) % 2 else mild
        if options.looks:
            ages = ageing.COLORED
        age = ageing.WAYS[index % len(ageing.WAYS)] if options.photographs else ages[index // 2 % len(ages)]
        names[f"{index:02}.{kinds[place]}"] = age
    parts = [dict(list(names.items())[start::options.threads]) for start in range(options.threads)]
    with concurrent.futures.ProcessPoolExecutor(options.threads) as pool:
        list(pool.map(draw, parts, [options.name] * len(parts), [out] * len(parts), [options.looks] * len(parts)))


if __name__ == "__main__":
    main()
