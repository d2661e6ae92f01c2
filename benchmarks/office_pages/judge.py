#!/usr/bin/python3
"""Runs the program over a drawn set and judges text, tables and Word pages against the truth.

    judge.py run PROGRAM SET RESULT [--threads 2] [--only WORD]   # RESULT: a folder for outputs and report.txt
    judge.py compare OLD NEW                                      # every line that changed between two results
    judge.py leave-out PROGRAM RESULT SET... [--steps A,B+C]      # what each step of reading earns
"""
import argparse
import collections
import concurrent.futures
import difflib
import json
import os
import re
import shutil
import subprocess
import sys
import tempfile
import time
import unicodedata
import zlib
from pathlib import Path

from docx import Document

from draw import pdf_words, to_pdf, where

REVIEWED = 9000  # of 10,000: words that the program is less sure of are marked for review
AMOUNT = r"\d+(?:[.,]\d{3})+"
USED = "\0"  # stands where a printed line was found, so that no other line is found there


def plain(text):
    """Text without what typing can't tell apart: kinds of dashes and quotation marks, runs of dots, blanks, also
    around the signs of a formula."""
    text = unicodedata.normalize("NFC", text).replace("µ", "μ")
    text = re.sub("[–—−]", "-", re.sub("[“”„]", '"', re.sub("[‘’]", "'", text)))
    return re.sub(" ?([=+×≤≥]) ?", r"\1", " ".join(re.sub(r"[.…_]{3,}|…", " ", text).split()))


def nearest(wanted, text):
    """The fewest edits that turn a part of `text` into `wanted`, and where that part ends (Myers' bit vectors)."""
    places = collections.defaultdict(int)
    for index, letter in enumerate(wanted):
        places[letter] |= 1 << index
    every, last = (1 << len(wanted)) - 1, 1 << len(wanted) - 1
    up, down, edits = every, 0, len(wanted)
    best, end = edits, 0
    for index, letter in enumerate(text):
        same = places[letter] if letter in places else 0
        level = (((same & up) + up) ^ up) | same | down
        more, less = down | (every & ~(level | up)), up & level
        edits += (more & last != 0) - (less & last != 0)
        if edits < best:
            best, end = edits, index + 1
        more, less = more << 1 & every, less << 1 & every
        up, down = less | (every & ~((same | down) | more)), more & (same | down)
    return best, end


def read_lines(printed, text):
    """What each printed line became: (line, edits, found text), and what is left of `text`."""
    text = "\n".join(map(plain, text.splitlines()))
    found = {}

    def take(index, start, end, edits=0):
        nonlocal text
        found[index] = (edits, text[start:end].replace(USED, ""))
        text = text[:start] + USED * (end - start) + text[end:]

    order = sorted((index for index, line in enumerate(printed) if re.search(r"\w", line)),
                   key=lambda index: -len(printed[index]))
    for around in (r"^{}$", r"(?<!\w){}(?!\w)", r"{}"):  # as a line of its own, then within one or across two
        for index in order:
            match = index not in found and re.search(around.format(re.escape(printed[index])), text, re.MULTILINE)
            if match and (around != r"{}" or len(printed[index]) > 3):
                take(index, *match.span())
        text = text.replace("\n", " ")
    far = lambda index: nearest(printed[index], text)[0] / len(printed[index])
    for index in sorted((index for index in order if index not in found), key=far):
        edits, end = nearest(printed[index], text)
        start = end - nearest(printed[index][::-1], text[:end][::-1])[1]
        if lost(printed[index], edits):
            found[index] = (edits, text[start:end].replace(USED, ""))
        else:
            take(index, start, end, edits)
    return [(printed[index], *found[index]) for index in sorted(found)], " ".join(text.replace(USED, " ").split())


def torn(texts, text):
    """How many letters the paragraphs have, and how many are missing where each should stand as a whole."""
    solid = lambda one: "".join(plain(one).split())
    text, whole = solid(text.replace("\n", " ")), [one for one in map(solid, texts) if re.search(r"\w", one)]
    return sum(map(len, whole)), sum(0 if one in text else min(len(one), nearest(one, text)[0]) for one in whole)


def lost(line, edits):
    return len(re.findall(r"\w", line)) >= 3 and 2 * edits > len(line)


def wrong_amounts(line, found):
    """The amounts of a printed line that were not read as they stand there."""
    return list((collections.Counter(re.findall(AMOUNT, line)) - collections.Counter(re.findall(AMOUNT, found))).elements())


def told(box, page, sheet):
    """Whether a word marked for review or a picture stands where the program lost a line; `box` is in points."""
    scale = page["width"] / sheet[0]
    left, top, right, bottom = (side * scale for side in box)
    marked = [[float(side) for side in flag.split(":")[3].split(",")] for line in page["lines"] for flag in line["flags"]
              if flag.startswith("word-span:") and int(flag.split(":")[2]) < REVIEWED]
    for region in page["layout_regions"]:
        if region["label"] in ("seal", "image", "picture", "ink"):
            across, down = ([point[side] for point in region["polygon"]] for side in "xy")
            marked.append([min(across), min(down), max(across), max(down)])
    return any(one[0] < right and one[2] > left and one[1] < bottom and one[3] > top for one in marked)


def like(one, other):
    """Whether two cells hold the same text, up to a few wrong letters (those are counted elsewhere).

    Word writes m² with a raised 2."""
    one, other = ("".join(plain(unicodedata.normalize("NFKC", text)).split()).lower() for text in (one, other))
    return one == other or (len(one) > 3 and difflib.SequenceMatcher(None, one, other, False).ratio() > 0.8)


def in_order(rows, columns, worth):
    """Pairs each row with at most one column, both in order, so that their worth is greatest."""
    best = [[(0, None)] * (columns + 1) for _ in range(rows + 1)]
    for r in range(1, rows + 1):
        for c in range(1, columns + 1):
            both = worth(r - 1, c - 1)
            best[r][c] = max((best[r - 1][c][0], 1), (best[r][c - 1][0], 2),
                             (best[r - 1][c - 1][0] + both, 3 if both else 0))
    pairs, r, c = {}, rows, columns
    while r and c:
        way = best[r][c][1]
        if way == 3:
            pairs[r - 1] = c - 1
        r, c = r - (way != 2), c - (way != 1)
    return pairs


def right_cells(truth, table):
    """How many cells with text stand in the right row and column of `table`."""
    columns = [[row[c] for row in table if c < len(row) and row[c]] for c in range(max(map(len, table)))]
    shared = lambda one, other: sum((collections.Counter(one) & collections.Counter(other)).values())
    column = in_order(len(truth[0]), len(columns), lambda t, c: shared([row[t] for row in truth if row[t]], columns[c]))
    fits = lambda t, r: sum(
        bool(text) and c in column and column[c] < len(table[r]) and like(text, table[r][column[c]])
        for c, text in enumerate(truth[t]))
    return sum(fits(t, r) for t, r in in_order(len(truth), len(table), fits).items())


def word_tables(file):
    """The tables of a Word file, also those within others, each merged cell once."""
    tables = []

    def visit(table):
        seen, rows = set(), []
        for row in table.rows:
            texts = []
            for cell in row.cells:
                texts.append("" if cell._tc in seen else plain(cell.text))
                seen.add(cell._tc)
            rows.append(texts)
        tables.append(rows)
        for cell in {cell._tc: cell for row in table.rows for cell in row.cells}.values():
            for inner in cell.tables:
                visit(inner)

    for table in Document(file).tables:
        visit(table)
    return tables


def signing_faults(signers, lines):
    """What differs in the signature block of the Word page from the printed one."""
    faults, names = [], []
    for signer in signers:
        if not signer["box"]:
            continue
        office, name = where(signer["office"][-1], lines, signer["box"]), where(signer["name"], lines, signer["box"])
        if not office or not name:
            faults += [f"title missing: {signer['office'][-1]}"] if not office else []
            faults += [f"name missing: {signer['name']}"] if not name else []
            continue
        middle = lambda box: (box[0] + box[2]) / 2
        if name[1] < office[1]:
            faults.append(f"name above title: {signer['name']}")
        if abs(middle(name) - middle(office)) > 70:
            faults.append(f"name beside title: {signer['name']}")
        if abs(middle(name) - middle(signer["box"])) > 100:
            faults.append(f"moved {'right' if middle(name) > middle(signer['box']) else 'left'}: {signer['name']}")
        names.append((middle(name), name[1], signer["name"], signer["box"]))
    for one, next_one in zip(names, names[1:]):
        if one[0] > next_one[0]:
            faults.append(f"order: {one[2]}, {next_one[2]}")
        if abs(one[3][1] - next_one[3][1]) < 3 and abs(one[1] - next_one[1]) > 20:
            faults.append(f"not side by side: {one[2]}, {next_one[2]}")
    return faults


def judged(picture, result, seconds):
    truth = json.loads(picture.with_suffix(".json").read_text())
    file = result / picture.stem / f"{picture.stem}.txt"
    text = file.read_text().split("\n[BẢNG ")[0] if file.exists() else ""  # tables are listed again at the end
    text = re.sub(r"^--- TRANG \d+ ---$", "", text, flags=re.MULTILINE)
    lines, rest = read_lines([plain(line["text"]) for line in truth["lines"]], text)
    boxes = [line["box"] for line in truth["lines"] if re.search(r"\w", plain(line["text"]))]
    page = json.loads(file.with_suffix(".json").read_text())["pages"][0] if file.exists() else None
    beside = plain(" ".join(truth.get("beside", [])))
    silent = lambda box: not (page and told(box, page, truth["sheet"]))
    printed, missing = torn(truth.get("texts", []), text)
    tables, faults, pages = [], ["no Word file"], 0
    if file.with_suffix(".docx").exists():
        tables, sheets = word_tables(file.with_suffix(".docx")), pdf_words(file.with_suffix(".pdf"))
        pages, faults = len(sheets), signing_faults(truth["signers"], [line for sheet in sheets for line in sheet])
    cells = [(sum(bool(text) for row in table for text in row),
              max([right_cells(table, one) for one in tables if one], default=0)) for table in truth["tables"]]
    return dict(page=picture.stem, ageing=picture.stem.split(".")[2], seconds=seconds, lines=len(lines),
                printed=printed, torn=missing,
                letters=sum(len(line) for line, _, _ in lines), wrong=sum(edits for _, edits, _ in lines),
                lost=[(line, found, silent(box)) for (line, edits, found), box in zip(lines, boxes) if lost(line, edits)],
                changed=[(line, found) for line, edits, found in lines if edits and not lost(line, edits)], rest=rest,
                beside=sum(len(word) > 2 and word in beside for word in rest.split()),
                amounts=[(one, found, silent(box)) for (line, edits, found), box in zip(lines, boxes) if edits
                         for one in wrong_amounts(line, found)],
                cells=sum(printed for printed, _ in cells), right=sum(right for _, right in cells), sheets=pages,
                signed=bool(truth["signers"]), signing=faults if truth["signers"] else [])


def run_page(program, picture, result):
    folder = result / picture.stem
    shutil.rmtree(folder, ignore_errors=True)
    folder.mkdir()
    start = time.monotonic()
    done = subprocess.run([program, "ocr", picture, "-o", folder, "-f", "txt,docx,json"], stdout=subprocess.PIPE,
                          stderr=subprocess.STDOUT)
    if done.returncode:
        print(f"{picture.stem}: {done.stdout.decode().strip().splitlines()[-1]}", file=sys.stderr)
    return time.monotonic() - start


def table_of_ageings(pages):
    groups = collections.defaultdict(list)
    for page in pages:
        groups[page["ageing"]].append(page)
    rows = [f"{'':9} pages  wrong %  torn %  lines lost  silently   cells right      amounts wrong  silently  one page  signed  beside  slowest"]
    for name, group in [*sorted(groups.items()), ("all", pages)]:
        add = lambda key: sum(page.get(key, 0) for page in group)
        signed = [page for page in group if page["signed"]]
        amounts = [one for page in group for one in page["amounts"]]
        lost_lines, alone = [one for page in group for one in page["lost"]], sum(page["sheets"] == 1 for page in group)
        rows.append(f"{name:9} {len(group):5}  {100 * add('wrong') / max(1, add('letters')):7.2f}  "
                    f"{100 * add('torn') / max(1, add('printed')):6.2f}  {len(lost_lines):3} of {add('lines'):4}  "
                    f"{sum(silent for _, _, silent in lost_lines):8}  "
                    f"{add('right'):5} of {add('cells'):5} {100 * add('right') / max(1, add('cells')):5.1f}%  "
                    f"{len(amounts):13}  {sum(silent for _, _, silent in amounts):8}  {alone:8}  "
                    f"{sum(not page['signing'] for page in signed):3} of {len(signed):2}  {add('beside'):6}  "
                    f"{max(page['seconds'] for page in group):5.1f} s")
    return "\n".join(rows)


def report(pages):
    parts = []
    for page in sorted(pages, key=lambda page: (-len(page["lost"]), -page["wrong"])):
        parts.append(f"{page['page']}: {page['wrong']} of {page['letters']} letters wrong, "
                     f"{page['torn']} torn, "
                     f"{page['right']} of {page['cells']} cells, {page['sheets']} sheets, "
                     f"{page['beside']} words of the next page, {page['seconds']:.1f} s")
        parts += [f"    {'SILENT' if silent else 'LOST':7} {line}   ~ {found}" for line, found, silent in page["lost"]]
        parts += [f"    {'AMOUNT' if silent else 'amount':7} {one}   ~ {found}" for one, found, silent in page["amounts"]]
        parts += [f"    wrong   {line}\n            {found}" for line, found in page["changed"]]
        parts += [f"    signing {fault}" for fault in page["signing"]]
        if page["rest"]:
            parts.append(f"    foreign {page['rest'][:300]}")
    return "\n".join([table_of_ageings(pages), "", *parts, ""])


def run(options):
    pictures = sorted(file for file in options.set.iterdir()
                      if file.suffix != ".json" and (options.only or "") in file.name)
    options.result.mkdir(parents=True, exist_ok=True)
    with concurrent.futures.ThreadPoolExecutor(options.threads) as pool:
        seconds = list(pool.map(lambda picture: run_page(options.program, picture, options.result), pictures))
    files = [options.result / picture.stem / f"{picture.stem}.docx" for picture in pictures]
    files = [file for file in files if file.exists()]
    if not files:
        sys.exit("No page gave a Word file.")
    with tempfile.TemporaryDirectory() as folder:
        to_pdf(files, folder)
        for file in files:
            shutil.copy(Path(folder) / f"{file.stem}.pdf", file.parent)
    with concurrent.futures.ProcessPoolExecutor(options.threads) as pool:
        pages = list(pool.map(judged, pictures, [options.result] * len(pictures), seconds))
    (options.result / "pages.json").write_text(json.dumps(pages, ensure_ascii=False))
    (options.result / "report.txt").write_text(report(pages))
    print(table_of_ageings(pages))
    print(f"Every fault: {options.result}/report.txt")


def changed_lines(old, new):
    """Each line that differs, behind - or +."""
    return [line for line in list(difflib.unified_diff(old, new, n=0, lineterm=""))[2:] if not line.startswith("@@")]


def compare(options):
    old, new = ({page["page"]: page
                 for page in json.loads((folder / "pages.json").read_text())} for folder in (options.old, options.new))
    for name in sorted(old.keys() & new.keys()):
        one, other = old[name], new[name]
        texts = [(folder / name / f"{name}.txt").read_text().splitlines() for folder in (options.old, options.new)]
        changes = changed_lines(*texts)
        figures = [f"{key} {one[key]} → {other[key]}" for key in ("wrong", "right", "sheets") if one[key] != other[key]]
        figures += [f"lost {len(one['lost'])} → {len(other['lost'])}"] if one["lost"] != other["lost"] else []
        figures += [f"signing {one['signing']} → {other['signing']}"] if one["signing"] != other["signing"] else []
        if changes or figures:
            print("\n".join([f"{name}: {', '.join(figures) or 'text only'}", *(f"    {line}" for line in changes)]))
    both = sorted(old.keys() & new.keys())
    for title, pages in ("OLD", old), ("NEW", new):
        print(f"\n{title}\n{table_of_ageings([pages[name] for name in both])}")


def words_of(text):
    """The words without marks and dots around them, which no step is judged by, each with its count."""
    return collections.Counter(word for word in re.findall(r"\w+(?:[.,/:-]\w+)*", plain(text)))


def text_read(program, picture, folder, left_out):
    """The lines that the program reads from a picture without the steps `left_out`."""
    out = folder / f"{zlib.crc32(left_out.encode()):08x}" / picture.parent.name / picture.stem
    if not list(out.glob("*.txt")):
        done = subprocess.run([program, "ocr", picture, "-o", out, "-f", "txt"], stdout=subprocess.PIPE,
                              stderr=subprocess.STDOUT, env={**os.environ, "LUMORA_LEAVE_OUT": left_out.replace("+", ",")})
        if done.returncode:
            shutil.rmtree(out, ignore_errors=True)
            raise RuntimeError(f"{picture.name}: {done.stdout.decode().strip()}")
    return [line for file in sorted(out.glob("*.txt")) for line in file.read_text().splitlines()]


def figures(lines, truth):
    """The right words, the other words and the right cells of a text with its tables."""
    text, *tables = re.split(r"^\[BẢNG .*", "\n".join(lines), flags=re.MULTILINE)
    read, printed = words_of(text), words_of("\n".join(line["text"] for line in truth["lines"]))
    right, cells = (printed & read).total(), 0
    grids = []
    for table in tables:
        found = {(int(r), int(c)): plain(cell) for r, c, cell in re.findall(r"^  \[(\d+):(\d+)\]: (.*)", table, re.MULTILINE)}
        if found:
            rows, columns = (max(place[side] for place in found) for side in (0, 1))
            grids.append([[found.get((r + 1, c + 1), "") for c in range(columns)] for r in range(rows)])
    for table in truth["tables"]:
        cells += max((right_cells(table, grid) for grid in grids), default=0)
    return right, read.total() - right, cells


def leave_out(options):
    """Leaves each step out of reading all pictures. Those without truth only show how many lines differ."""
    sources = Path(__file__).parents[2] / "src"
    names = [name for file in sorted(sources.rglob("*.cpp")) for name in re.findall(r'takes_step\("(.+?)"\)', file.read_text())]
    steps = options.steps.split(",") if options.steps else sorted(set(names))
    if unknown := {name for step in steps for name in step.split("+")} - set(names):
        sys.exit(f"No such steps: {', '.join(sorted(unknown))}")
    pictures = [file for folder in options.set for file in sorted(folder.iterdir()) if file.suffix != ".json"]
    options.result.mkdir(parents=True, exist_ok=True)

    def effect(step, picture):
        """How many more right words, other words and right cells there are, and the lines that differ."""
        before, after = (text_read(options.program, picture, options.result, one) for one in ("", step))
        changes = changed_lines(before, after)
        truth = picture.with_suffix(".json")
        if not changes or not truth.exists():
            return 0, 0, 0, changes
        old, new = (figures(lines, json.loads(truth.read_text())) for lines in (before, after))
        return *(after - before for before, after in zip(old, new)), changes

    print(f"{'left out':24} right  wrong  cells  pages worse  better  other lines")
    with concurrent.futures.ThreadPoolExecutor(options.threads) as pool, open(options.result / "changes.txt", "a") as log:
        list(pool.map(lambda picture: text_read(options.program, picture, options.result, ""), pictures))
        for step in steps:
            effects = list(pool.map(lambda picture: effect(step, picture), pictures))
            gains = [right - wrong + cells for right, wrong, cells, _ in effects]
            other = sum(len(effect[3]) for picture, effect in zip(pictures, effects) if not picture.with_suffix(".json").exists())
            right, wrong, cells = (sum(effect[n] for effect in effects) for n in range(3))
            print(f"{step:24} {right:+5}  {wrong:+5}  {cells:+5}  {sum(gain < 0 for gain in gains):11}  "
                  f"{sum(gain > 0 for gain in gains):6}  {other:11}", flush=True)
            for picture, (right, wrong, cells, changes) in zip(pictures, effects):
                if changes:
                    print("\n".join([f"{step}: {picture.stem}: {right:+} right, {wrong:+} wrong, {cells:+} cells", *changes]),
                          file=log, flush=True)


def main():
    options = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    ways = options.add_subparsers(required=True)
    way = ways.add_parser("run")
    way.set_defaults(do=run)
    way.add_argument("program", type=Path)
    way.add_argument("set", type=Path)
    way.add_argument("result", type=Path)
    way.add_argument("--threads", type=int, default=2)
    way.add_argument("--only", help="only pages with this in their name, as a kind or an ageing")
    way = ways.add_parser("compare")
    way.set_defaults(do=compare)
    way.add_argument("old", type=Path)
    way.add_argument("new", type=Path)
    way = ways.add_parser("leave-out")
    way.set_defaults(do=leave_out)
    way.add_argument("program", type=Path)
    way.add_argument("result", type=Path, help="a folder; what was read there before is not read again")
    way.add_argument("set", type=Path, nargs="+", help="folders of pictures, with truth or without")
    way.add_argument("--steps", help="only these, with commas; those with a + between them together")
    way.add_argument("--threads", type=int, default=2)
    options = options.parse_args()
    options.do(options)


if __name__ == "__main__":
    main()
