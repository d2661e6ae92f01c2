"""Synthetic office pages with layout boxes.

    python3 -m layout.pages OUT --count 40000 --workers 7 --seed 1 [--heldout]

Every page is drawn at about 110 dpi, "scanned" (skew, stains, noise, binarisation) and stored as
the detector sees it: a 480 x 480 JPEG. Each worker writes one JSON line per page with the page's
boxes: [class, x0, y0, x1, y1] in pixels of the stored image. What is marked and how is told in the README.
"""
import argparse
import json
import multiprocessing
import os
import random

import cv2

from layout.blocks import Document
from layout.business import accounts, contract, invoice, notes, two_signers
from layout.official import annex, decision
from layout.scanning import scan
from shared.drawing import FAMILIES, HELDOUT_FAMILIES, Fonts, union


# Page templates


def letter(p):
    p.furniture(header=False)
    y, titled = p.letterhead(p.top), p.rng.random() < 0.5
    if titled:
        y = p.title(y)
    room = p.rng.uniform(120, 190) * p.pt
    if not titled or p.rng.random() < 0.3:
        y = (
            p.write(
                "text",
                p.left,
                p.right,
                y,
                "Kính gửi: " + p.words(3, 9),
                align="center",
                style=p.rng.choice(["", "bold"]),
            )
            + 0.5 * p.line
        )
    y = p.body(
        p.left,
        p.right,
        y,
        p.bottom - room * p.rng.uniform(1, 2),
        {"paragraph": 10, "items": 2, "heading": 0.7, "table": 0.6},
    )
    p.closing(y + 0.5 * p.line, p.rng.random() < 0.75)


def report(p):
    p.furniture()
    y, bottom = p.top, p.bottom
    if p.rng.random() < 0.2:
        bottom = p.footnotes(p.left, p.right)
    if p.rng.random() < 0.2:
        y = p.title(y)
    end = bottom if p.rng.random() < 0.8 else y + (bottom - y) * p.rng.uniform(0.15, 0.9)
    p.body(p.left, p.right, y, end)


def article(p):
    rng = p.rng
    p.size = rng.choice([8, 9, 9, 10, 10, 11, 12, 13])
    p.furniture()
    columns = rng.choice([2, 2, 2, 3]) if p.size < 12 else 2
    gutter, y, bottom = rng.uniform(10, 26) * p.pt, p.top, p.bottom
    if rng.random() < 0.3:  # a plain story: a title and columns that may end early
        y = p.title(y, p.words(4, 9), False)
        bottom = y + (bottom - y) * rng.uniform(0.35, 1)
    elif rng.random() < 0.6:
        y = p.title(y, p.words(5, 16), False)
        y = (
            p.write("text", p.left, p.right, y, ", ".join(p.words(3) for _ in range(rng.randint(1, 4))), align="center")
            + 0.5 * p.line
        )
        if rng.random() < 0.7:
            inset = rng.choice([0, 30]) * p.pt
            if rng.random() < 0.5:
                y = p.write(
                    "paragraph_title",
                    p.left + inset,
                    p.right - inset,
                    y,
                    rng.choice(["Tóm tắt", "TÓM TẮT", "Abstract"]),
                    style="bold",
                    align=rng.choice(["left", "center"]),
                )
                text = ""
            else:
                text = rng.choice(["Tóm tắt: ", "Abstract. "])
            y = (
                p.write(
                    "abstract",
                    p.left + inset,
                    p.right - inset,
                    y,
                    text + p.words(50, 140),
                    scale=0.95,
                    style=rng.choice(["", "italic"]),
                )
                + 0.8 * p.line
            )
    if rng.random() < 0.2:
        y = (p.figure if rng.random() < 0.6 else p.table)(p.left, p.right, y, y + (bottom - y) * 0.5)
    width = (p.right - p.left - gutter * (columns - 1)) / columns
    tail = rng.random() < 0.25
    mix = {**p.MIX, "formula": 1, "items": 1}
    for c in range(columns):
        x0, low = p.left + c * (width + gutter), bottom
        if c == 0 and rng.random() < 0.25:
            low = p.footnotes(x0, x0 + width)
        start = y
        if c == columns - 1 and tail:
            start = p.body(x0, x0 + width, y, y + (low - y) * rng.uniform(0.1, 0.7), mix)
            p.references(x0, x0 + width, start, low)
        else:
            p.body(x0, x0 + width, start, low, mix)
        if c and rng.random() < 0.12:
            p.draw.line([x0 - gutter / 2, y, x0 - gutter / 2, bottom], (150, 150, 150))


def exam(p):
    rng = p.rng
    p.furniture(header=False)
    y = p.top
    if rng.random() < 0.6:
        middle = p.left + (p.right - p.left) * rng.uniform(0.4, 0.5)
        a = p.write(
            "header",
            p.left,
            middle,
            y,
            [p.words(2, 4).upper(), "TRƯỜNG THPT " + p.words(2).upper()],
            align="center",
            style="bold",
            leading=1.2,
        )
        b = p.write(
            "doc_title",
            middle,
            p.right,
            y,
            ["ĐỀ THI " + p.words(2, 3).upper(), "MÔN " + p.words(1).upper()],
            align="center",
            style="bold",
            leading=1.2,
        )
        b = p.write("text", middle, p.right, b, "Thời gian làm bài: 90 phút", align="center", style="italic")
        if rng.random() < 0.5:
            a = p.write(
                "text", p.left, middle, a + 3 * p.pt, "Mã đề: %d" % rng.randint(100, 999), align="center", style="bold"
            )
        y = max(a, b) + 0.8 * p.line
    columns = 2 if rng.random() < 0.25 else 1
    gap = 16 * p.pt
    width = (p.right - p.left - gap * (columns - 1)) / columns
    for c in range(columns):
        x0, cy = p.left + c * (width + gap), y
        x1 = x0 + width
        while p.bottom - cy > 4 * p.line:
            kind = rng.random()
            if kind < 0.72:
                cy = question(p, x0, x1, cy)
            elif kind < 0.80:
                cy = p.heading(x0, x1, cy, p.bottom)
            elif kind < 0.88:
                cy = p.formula(x0, x1, cy, p.bottom)
            elif kind < 0.95:
                cy = p.figure(x0, x1, cy, p.bottom, title=rng.random() < 0.3)
            else:
                cy = p.table(x0, x1, cy, p.bottom, title=False)


def question(p, x0, x1, y):
    """A question with its answers is one block; a small drawing may stand beside it."""
    rng = p.rng
    beside = rng.random() < 0.1 and x1 - x0 > 300 * p.pt and p.bottom - y > 90 * p.pt
    if beside:
        box = p.picture("image", [x1 - 95 * p.pt, y, x1 - 15 * p.pt, y + 70 * p.pt], "drawing")
        x1 -= 115 * p.pt
    end = p.write(None, x0, x1, y, "Câu %d. %s" % (rng.randint(1, 50), p.words(8, 45)), limit=p.bottom)
    boxes = [p.last]
    per_row = rng.choice([4, 4, 2, 1, 0])
    for n in range(4 if per_row else 0):
        if n % per_row == 0 and p.bottom - end < p.line:
            break
        x = x0 + 14 * p.pt + (x1 - x0) * (n % per_row) / per_row
        p.write(
            None, x, x1 + 9999, end, "ABCD"[n] + ". " + (p.words(1) if per_row == 4 else p.words(2, 4)), align="left"
        )
        boxes.append(p.last)
        if n % per_row == per_row - 1:
            end += p.line
    p.mark("text", union(boxes))
    return (max(end, box[3]) if beside else end) + max(0.25, p.gap) * p.line


def table_page(p):
    p.size = p.rng.choice([8, 9, 10, 11])
    p.furniture()
    y = p.top
    if p.rng.random() < 0.5:
        y = p.letterhead(y) if p.rng.random() < 0.5 else p.issuer(p.left, p.right, y)
    if p.rng.random() < 0.6:
        y = p.title(y)
    y = p.table(p.left, p.right, y, p.bottom - p.rng.choice([0, 0, 130]) * p.pt, title=p.rng.random() < 0.3, fill=True)
    if y < p.bottom - 110 * p.pt:
        p.closing(y)


def contents_page(p):
    p.furniture()
    y = p.contents(p.left, p.right, p.top, p.bottom)
    if p.bottom - y > 10 * p.line:
        p.body(p.left, p.right, y, p.bottom)


def form(p):
    p.furniture(header=False)
    y = p.letterhead(p.top) if p.rng.random() < 0.6 else p.top
    y = p.title(y, p.rng.choice(["ĐƠN XIN ", "PHIẾU ", "TỜ KHAI ", "GIẤY "]) + p.words(2, 5).upper())
    if p.rng.random() < 0.25:
        photo = p.picture("image", [p.right - 75 * p.pt, y, p.right, y + 100 * p.pt], "photo")
        y = max(photo[3], p.fields(p.left, p.right - 90 * p.pt, y, photo[3])) + 0.5 * p.line
    end = p.bottom - 140 * p.pt
    y = p.body(p.left, p.right, y, end, {"fields": 5, "paragraph": 3, "heading": 2, "table": 0.7, "items": 1})
    if y < p.bottom - 110 * p.pt:
        (two_signers if p.rng.random() < 0.4 else Document.closing)(p, y)


def cover(p):
    rng, pt = p.rng, p.pt
    if rng.random() < 0.5:
        for inset in (20, 24):
            p.draw.rectangle(
                [inset * pt, inset * pt, p.width - inset * pt, p.height - inset * pt], None, p.accent, max(1, round(pt))
            )
    y = p.write(
        "text", p.left, p.right, p.top, [p.words(3, 6).upper(), p.words(3, 7).upper()], style="bold", align="center"
    )
    if rng.random() < 0.7:
        y = p.figure(p.left, p.right, y + 20 * pt, y + rng.uniform(120, 260) * pt, "image", title=False)
    y = p.title(y + rng.uniform(30, 120) * pt, p.words(4, 14).upper())
    if rng.random() < 0.7:
        p.fields(p.left + rng.uniform(60, 160) * pt, p.right, y + rng.uniform(20, 80) * pt, p.bottom, rng.randint(1, 5))
    p.write(
        "text", p.left, p.right, p.bottom - p.line, "Hà Nội, %d" % rng.randint(2000, 2026), style="bold", align="center"
    )


def picture_page(p):
    """A photographed page or a scanned picture with little or no text."""
    if p.rng.random() < 0.5:
        p.picture("image", [p.left * p.rng.random(), p.top * p.rng.random(), p.right, p.bottom], "photo")
    else:
        y = p.top
        for _ in range(p.rng.randint(1, 3)):
            y = p.figure(p.left, p.right, y, p.bottom)


def slide(p):
    p.size = p.rng.choice([16, 18, 20])
    p.gap = max(p.gap, 0.3)
    y = (
        p.write(
            "doc_title",
            p.left,
            p.right,
            p.top * 0.7,
            p.words(3, 8),
            scale=1.5,
            style="bold",
            align=p.rng.choice(["left", "center"]),
            ink=p.accent,
        )
        + 0.5 * p.line
    )
    middle = (p.left + p.right) / 2
    if p.rng.random() < 0.5:
        p.body(p.left, middle - 10 * p.pt, y, p.bottom, {"items": 5, "paragraph": 2})
        p.figure(middle, p.right, y, p.bottom)
    else:
        p.body(p.left, p.right, y, p.bottom, {"items": 5, "paragraph": 2, "table": 1, "figure": 1})
    p.write("number", p.left, p.right, p.height - 20 * p.pt, str(p.rng.randint(1, 60)), scale=0.5, align="right")


def minutes(p):
    """Held out: meeting minutes with an attendance table."""
    p.furniture(header=False)
    y = p.title(p.letterhead(p.top), "BIÊN BẢN HỌP", True)
    y = p.fields(p.left, p.right, y, p.bottom, 3)
    y = (
        p.write("paragraph_title", p.left, p.right, y, "I. THÀNH PHẦN THAM DỰ", style="bold", align="left")
        + 0.2 * p.line
    )
    y = p.table(p.left, p.right, y, y + 220 * p.pt, title=False)
    y = (
        p.write("paragraph_title", p.left, p.right, y, "II. NỘI DUNG CUỘC HỌP", style="bold", align="left")
        + 0.2 * p.line
    )
    y = p.body(p.left, p.right, y, p.bottom - 140 * p.pt, {"paragraph": 4, "items": 2})
    two_signers(p, y + 0.4 * p.line)


def newsletter(p):
    """Held out: a front page with a banner, a wide photo and three unequal columns."""
    p.size = p.rng.choice([9, 10])
    p.furniture(header=True)
    y = (
        p.write(
            "doc_title",
            p.left,
            p.right,
            p.top,
            p.words(2, 4).upper(),
            scale=2.6,
            style="bold",
            align="left",
            ink=p.accent,
        )
        + 0.3 * p.line
    )
    wide = p.left + (p.right - p.left) * 0.64
    low = p.figure(p.left, wide, y, y + 240 * p.pt, "image")
    middle = (p.left + wide) / 2
    for x0, x1, top in (
        (p.left, middle - 7 * p.pt, low),
        (middle + 7 * p.pt, wide, low),
        (wide + 16 * p.pt, p.right, y),
    ):
        top = (
            p.write("paragraph_title", x0, x1, top, p.words(4, 8), scale=1.3, style="bold", align="left") + 0.3 * p.line
        )
        p.body(x0, x1, top, p.bottom, {"paragraph": 10, "heading": 1, "figure": 0.5})


def quotation(p):
    """Held out: a price quotation with a company head, terms and one signer."""
    size = 50 * p.pt
    p.picture("image", [p.left, p.top, p.left + size, p.top + size], "photo")
    y = p.issuer(p.left + size + 12 * p.pt, p.right, p.top)
    y = p.title(max(y, p.top + size) + p.line, "BẢNG BÁO GIÁ", False)
    y = p.paragraph(p.left, p.right, y, p.bottom, 20, 40)
    y = p.table(p.left, p.right, y + 0.3 * p.line, p.bottom - 230 * p.pt, title=False, rows=12)
    y = p.write("paragraph_title", p.left, p.right, y, "Điều khoản thương mại:", style="bold", align="left")
    y = p.items(p.left, p.right, y, p.bottom - 130 * p.pt)
    p.signer((p.left + p.right) / 2, p.right, y + 0.5 * p.line, True)


TEMPLATES = {
    letter: 11,
    decision: 14,
    annex: 20,
    report: 13,
    contract: 11,
    article: 9,
    invoice: 11,
    accounts: 9,
    notes: 6,
    exam: 5,
    table_page: 7,
    contents_page: 3,
    form: 6,
    cover: 2,
    picture_page: 2,
    slide: 2,
}
HELDOUT_TEMPLATES = {minutes: 3, newsletter: 2, quotation: 2, report: 1, article: 1}


def make(rng, fonts, templates):
    template = rng.choices(list(templates), list(templates.values()))[0]
    wide = 0.85 if template is annex else 0.5 if template in (table_page, slide) else 0.04
    size = (
        (842, 595)
        if rng.random() < wide
        else rng.choices([(595, 842), (612, 792), (420, 595), (595, 935)], [88, 5, 4, 3])[0]
    )
    if template in (invoice, form) and rng.random() < 0.15:
        size = 595, 420
    page = Document(rng, fonts, *size)
    page.electronic, page.seals_removed = rng.random() < 0.06, rng.random() < 0.35
    template(page)
    if rng.random() < 0.1:  # a seal across the edges of all sheets
        page.seal(page.width + rng.uniform(-30, 25) * page.pt, rng.uniform(0.25, 0.75) * page.height)
    if rng.random() < 0.06:  # initials at the foot of a page
        for _ in range(rng.randint(1, 2)):
            page.signature(page.width - rng.uniform(25, 75) * page.pt, page.height - rng.uniform(20, 60) * page.pt, 0.5)
    if rng.random() < 0.06:  # punched holes
        for side in (-1, 1):
            x, y, r = 28 * page.pt, page.height / 2 + side * 113 * page.pt, rng.uniform(7, 9) * page.pt
            page.draw.ellipse(
                [x - r, y - r, x + r, y + r], rng.choice([(30, 30, 30), (120, 120, 120), (225, 225, 225)])
            )
    for _ in range(rng.choice([0] * 12 + [1, 2])):
        page.seal(rng.uniform(0.15, 0.85) * page.width, rng.uniform(0.1, 0.9) * page.height)
    return scan(rng, page)


def worker(job):
    folder, seed, start, count, heldout = job
    cv2.setNumThreads(1)
    fonts = Fonts(HELDOUT_FAMILIES if heldout else FAMILIES)
    with open(os.path.join(folder, "%08d.jsonl" % start), "w") as out:
        for n in range(start, start + count):
            image, boxes = make(random.Random(seed * 10**9 + n), fonts, HELDOUT_TEMPLATES if heldout else TEMPLATES)
            name = "%08d.jpg" % n
            cv2.imwrite(os.path.join(folder, name), image[..., ::-1], [cv2.IMWRITE_JPEG_QUALITY, 92])
            boxes = [[int(label)] + [round(float(v), 1) for v in box] for label, *box in boxes]
            out.write(json.dumps({"file": name, "boxes": boxes}) + "\n")


if __name__ == "__main__":
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    parser.add_argument("folder")
    parser.add_argument("--count", type=int, default=40000)
    parser.add_argument("--workers", type=int, default=os.cpu_count())
    parser.add_argument("--seed", type=int, default=1)
    parser.add_argument("--first", type=int, default=0, help="number of the first page, to add to a folder")
    parser.add_argument("--heldout", action="store_true", help="use the fonts and templates kept for evaluation")
    options = parser.parse_args()
    os.makedirs(options.folder, exist_ok=True)
    step, last = 250, options.first + options.count
    jobs = [
        (options.folder, options.seed, start, min(step, last - start), options.heldout)
        for start in range(options.first, last, step)
    ]
    with multiprocessing.Pool(options.workers) as pool:
        for done, _ in enumerate(pool.imap_unordered(worker, jobs), 1):
            print("%d of %d parts" % (done, len(jobs)), flush=True)
