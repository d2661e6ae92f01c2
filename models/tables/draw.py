"""Drawn tables with their structure.

    python3 -m tables.draw OUT --count 30000 --workers 5 --seed 1 [--heldout]

Every table is set like one of an office paper, cut out with loose margins, "scanned" and shrunk until its longer
side has 488 pixels. Each worker writes one JSON line per table:

    file, angle   the picture and its skew in radians, about its centre
    xs, ys        the boundaries of columns and rows in pixels of the picture when it is straight
    cells         [row, column, row span, column span] in reading order
    head          rows that belong to the head
    kind          ruled, half (some rules are missing), bare (no rules at all) or none: text without a table, whose
                  boundaries lie outside the picture
"""
import argparse
import json
import math
import multiprocessing
import os
import random

import cv2
import numpy as np
from PIL import Image, ImageDraw

from shared.drawing import FAMILIES, HELDOUT_FAMILIES, Fonts, Page
from tables.content import BOLD, WEIGHTS, Table, words

SIDE = 488


class Sheet(Page):
    """A piece of paper with one table on it."""

    def __init__(self, rng, fonts, table, size, width=None, family=None):
        """`width` in pixels and `family` are drawn by lot when they are not given."""
        self.rng, self.fonts, self.table = rng, fonts, table
        self.boxes, self.english, self.size, self.pt, self.leading = [], False, size, 1, 1.2
        self.ink = rng.choice([(0, 0, 0)] * 5 + [(40, 40, 40), (70, 70, 75), (20, 30, 90)])
        self.family = family or self.pick(fonts.weights)
        self.lead = rng.uniform(1.12, 1.35) * size
        self.kind = rng.choices(["ruled", "half", "bare"], [40, 34, 26])[0]
        if table.template == "decision":
            self.kind = "ruled"
        self.set_lines()
        self.place(width)

    def set_lines(self):
        """Chooses which rules are drawn: inner and outer ones, along rows and columns, and below the head."""
        rng = self.rng
        self.rule = dict(rows=True, columns=True, top=True, sides=True, head=True, total=False)
        if self.kind == "half":
            self.rule = rng.choice(
                [
                    dict(rows=True, columns=False, top=True, sides=False, head=True, total=False),
                    dict(rows=True, columns=False, top=True, sides=False, head=True, total=False),
                    dict(rows=True, columns=False, top=False, sides=False, head=True, total=False),
                    dict(rows=True, columns=False, top=True, sides=True, head=True, total=False),
                    dict(rows=False, columns=False, top=True, sides=False, head=True, total=rng.random() < 0.4),
                    dict(rows=False, columns=False, top=True, sides=False, head=True, total=rng.random() < 0.4),
                    dict(rows=False, columns=False, top=False, sides=False, head=True, total=False),
                    dict(rows=False, columns=False, top=True, sides=True, head=True, total=False),
                    dict(rows=False, columns=True, top=True, sides=True, head=True, total=True),
                    dict(rows=False, columns=True, top=True, sides=True, head=True, total=False),
                ]
            )
        elif self.kind == "bare":
            self.rule = dict.fromkeys(self.rule, False)

    def place(self, width):
        """Wraps the texts, then finds the widths of columns and the heights of rows."""
        rng, table, size = self.rng, self.table, self.size
        side = rng.uniform(0.25, 0.6) * size if self.rule["columns"] else rng.uniform(0.4, 1.1) * size
        pad = (
            rng.choice([0, 0, 0.05, 0.1, 0.3] if table.template == "decision" else [0.1, 0.2, 0.3, 0.5, 0.8, 1.2])
            * size
        )
        many = any(len(c["text"]) > 40 for c in table.cells)
        if not self.rule["rows"] and many:  # rows must be told apart by their distance
            pad = max(pad, 0.38 * self.lead)
        self.side = side
        wide = rng.uniform(0.75, 1.5)
        widths = [WEIGHTS[k] * size * wide * rng.uniform(0.8, 1.25) for k in table.kinds]
        for cell in table.cells:
            cell["font"] = self.fonts.get(self.family, cell.get("style", ""), size)
            if cell["at"][3] == 1 and cell["text"]:
                whole = (
                    table.kinds[cell["at"][1]] not in ("name", "note", "short", "prose") and cell["at"][0] >= table.head
                )
                parts = [cell["text"]] if whole else cell["text"].split()
                need = max(self.fonts.width(cell["font"], w) for w in parts) + 2 * side
                widths[cell["at"][1]] = max(widths[cell["at"][1]], need)
        self.xs = np.concatenate([[0], np.cumsum(widths)])
        self.xs *= width / self.xs[-1] if width else 1
        heights, tall = [size * 0.9 + 2 * pad] * table.rows, rng.choice([1, 1, 1, 1.5])
        for cell in sorted(table.cells, key=lambda c: c["at"][2]):
            r, c, rows, columns = cell["at"]
            room, lines = self.xs[c + columns] - self.xs[c] - 2 * side, []
            for part in cell["text"].split("\n") if cell["text"] else []:
                row, font = "", self.fonts.get(self.family, "bold", size) if part.startswith(BOLD) else cell["font"]
                for word in part.lstrip(BOLD).split():
                    longer = (row + " " + word).strip()
                    if row and self.fonts.width(font, longer) > room + 1:
                        lines.append((row, font, False))
                        longer = word
                    row = longer
                lines.append((row, font, True))
            cell["lines"] = lines
            lack = len(cell["lines"]) * self.lead + 2 * pad - sum(heights[r : r + rows])
            if lack > 0:
                for k in range(r, r + rows):
                    heights[k] += lack / rows
        if tall > 1 and self.rule["rows"]:
            heights = [h * rng.uniform(1, 1.6) for h in heights]
        self.pad, self.ys = pad, np.concatenate([[0], np.cumsum(heights)])

    def paint(self, margins, paper):
        """Draws the table with free margins around it; sets the true boundaries."""
        table, size = self.table, self.size
        left, top, right, bottom = margins
        xs, ys = self.xs + left, self.ys + top
        self.width, self.height, self.paper = int(xs[-1] + right), int(ys[-1] + bottom), paper
        self.image = Image.new("RGB", (self.width, self.height), paper)
        self.draw = ImageDraw.Draw(self.image)
        shaded = self.shade(xs, ys)
        rows, columns = len(ys) - 1, len(xs) - 1
        owner = -np.ones((rows + 2, columns + 2), int)
        low, high = np.full((2, rows + 1), np.nan), np.full(
            (2, columns + 1), np.nan
        )  # ink before and behind a boundary
        for n, cell in enumerate(table.cells):
            r, c, tall, wide = cell["at"]
            owner[r + 1 : r + 1 + tall, c + 1 : c + 1 + wide] = n
            box = self.fill(cell, xs[c], ys[r], xs[c + wide], ys[r + tall])
            cell["ink_box"] = box
            if box is None:
                continue
            if tall == 1:
                low[0, r + 1], low[1, r] = np.fmax(low[0, r + 1], box[3]), np.fmin(low[1, r], box[1])
            if wide == 1:
                high[0, c + 1], high[1, c] = np.fmax(high[0, c + 1], box[2]), np.fmin(high[1, c], box[0])
        drawn_rows, drawn_columns = self.rules(xs, ys, owner)
        if shaded:
            drawn_columns[[0, -1]] = True
        self.true_x, self.true_y = xs.copy(), ys.copy()
        for true, drawn, ink, edge in (
            (self.true_y, drawn_rows, low, 0.3 * size),
            (self.true_x, drawn_columns, high, 0.45 * size),
        ):
            for k in range(len(true)):
                if drawn[k]:
                    continue
                before, behind = ink[0, k], ink[1, k]
                if k == 0:
                    true[k] = behind - edge if behind == behind else true[k]
                elif k == len(true) - 1:
                    true[k] = before + edge if before == before else true[k]
                elif before < behind:
                    true[k] = (before + behind) / 2
            np.maximum.accumulate(true, out=true)
        self.true_x, self.true_y = self.true_x.clip(0, self.width), self.true_y.clip(0, self.height)
        if not self.rule["columns"]:
            self.split(1, self.true_x)
        if not self.rule["rows"]:
            self.split(0, self.true_y)

    def split(self, axis, edges):
        """Without a rule to show it nobody sees that a text spans several cells when it fits into one of them."""
        for cell in list(self.table.cells):
            at, box = cell["at"], cell.get("ink_box")
            if at[axis + 2] == 1 or at[0] < self.table.head:
                continue
            places = range(at[axis], at[axis] + at[axis + 2])
            slack = 0.15 * self.size
            home = [
                k for k in places if box and edges[k] - slack <= box[1 - axis] and box[3 - axis] <= edges[k + 1] + slack
            ]
            if box and not home:
                continue
            self.table.cells.remove(cell)
            for k in places:
                new = list(at)
                new[axis], new[axis + 2] = k, 1
                self.table.cells.append(dict(at=new, ink_box=box if home and k == home[0] else None))

    def shade(self, xs, ys):
        rng, table = self.rng, self.table
        box = lambda a, b, colour: self.draw.rectangle([xs[0], ys[a], xs[-1], ys[b]], colour)
        tone = rng.choice([(225, 225, 225), (210, 225, 240), (240, 230, 210), (215, 235, 215), (235, 235, 240)])
        done = False
        if table.head and rng.random() < 0.2:
            dark = rng.random() < 0.25
            box(
                0, table.head, rng.choice([(40, 70, 130), (60, 60, 60), (150, 30, 30), (20, 110, 80)]) if dark else tone
            )
            for cell in table.cells:
                if dark and cell["at"][0] < table.head:
                    cell["ink"] = (255, 255, 255)
            done = True
        if rng.random() < (0.12 if self.kind != "ruled" else 0.05):
            for r in range(table.head, table.rows, 2):
                box(r, r + 1, tone)
            done = True
        return done

    def fill(self, cell, x0, y0, x1, y1):
        """Writes the text of a cell; gives the box of its ink."""
        lines = cell["lines"]
        if not lines:
            return None
        high = len(lines) * self.lead
        y = (
            y0 + (y1 - y0 - high) / 2
            if cell.get("middle") or cell["at"][2] == 1 and len(lines) * self.lead + 2 * self.pad > (y1 - y0) - 2
            else y0 + self.pad
        )
        ink, left, right = cell.get("ink", self.ink), x1, x0
        start = y
        for line, font, last in lines:
            spread = cell["align"] == "justify" and not last and " " in line
            width = self.fonts.width(font, line)
            x = {"right": x1 - self.side - width, "center": (x0 + x1 - width) / 2}.get(cell["align"], x0 + self.side)
            top = y + (self.lead - 1.1 * self.size) / 2
            if spread:
                gap = (x1 - x0 - 2 * self.side - width) / line.count(" ") + self.fonts.width(font, " ")
                for word in line.split():
                    self.put((x, top), word, ink, font)
                    x += self.fonts.width(font, word) + gap
                x, width = x0 + self.side, x1 - x0 - 2 * self.side
            elif line:
                self.put((x, top), line, ink, font)
            left, right, y = min(left, x), max(right, x + width), y + self.lead
        return left, start + 0.15 * self.lead, right, y - 0.12 * self.lead

    def rules(self, xs, ys, owner):
        """Draws the rules between different cells; tells which boundaries have one."""
        rng, rule, table = self.rng, self.rule, self.table
        rows, columns = len(ys) - 1, len(xs) - 1
        pen = rng.choice([1, 1, 1, 2, 2, 3])
        colour = rng.choice([self.ink] * 3 + [(0, 0, 0)] * 3 + [(120, 120, 120), (170, 170, 170), (60, 90, 160)])
        dotted, outer = rng.random() < 0.12, pen + rng.choice([0, 0, 0, 1, 2])
        if pen == 1 and rng.random() < 0.6:  # hairlines are thinner than a pixel
            share = rng.uniform(0.4, 1)
            colour = tuple(round(c * share + p * (1 - share)) for c, p in zip(colour, self.paper))
        drawn_rows, drawn_columns = np.zeros(rows + 1, bool), np.zeros(columns + 1, bool)

        def line(a, b, width, dots):
            if not dots:
                self.draw.line([*a, *b], colour, width)
                return
            length = max(abs(b[0] - a[0]), abs(b[1] - a[1]))
            for t in np.arange(0, length, 4 + 2 * width):
                p = [a[0] + (b[0] - a[0]) * t / length, a[1] + (b[1] - a[1]) * t / length]
                self.draw.rectangle([*p, p[0] + width, p[1] + width - 1], colour)

        for r in range(rows + 1):
            edge, below_head = r in (0, rows), r == table.head and r
            summed = rule["total"] and r == rows - 1
            if not (rule["top"] if edge else rule["rows"] or rule["head"] and below_head or summed):
                # Without rules between rows, a group in the head is still underlined.
                if not (rule["head"] and 0 < r < table.head and (rule["columns"] or rng.random() < 0.7)):
                    continue
            for c in range(columns):
                if owner[r, c + 1] != owner[r + 1, c + 1]:
                    gap = 0
                    if 0 < r < table.head and not rule["columns"] and not rule["rows"]:
                        above = table.cells[owner[r, c + 1]]["at"]
                        if above[3] == 1:
                            continue
                        gap = self.side * 0.3
                    line(
                        (xs[c] + gap * (c == (table.cells[owner[r, c + 1]]["at"][1] if gap else 0)), ys[r]),
                        (xs[c + 1], ys[r]),
                        outer if edge else pen,
                        dotted and r > table.head and not edge,
                    )
                    drawn_rows[r] = True
        for c in range(columns + 1):
            edge = c in (0, columns)
            if not rule["sides" if edge else "columns"]:
                continue
            for r in range(rows):
                if owner[r + 1, c] != owner[r + 1, c + 1]:
                    line((xs[c], ys[r]), (xs[c], ys[r + 1]), outer if edge else pen, False)
                    drawn_columns[c] = True
        if drawn_rows[[0, -1]].any() or rule["rows"] or rule["head"] and table.head:
            drawn_columns[[0, -1]] = True
        if rule["columns"] or rule["sides"]:
            drawn_rows[[0, -1]] = True
        return drawn_rows, drawn_columns

    def title(self, y, xs):
        """The title of an annex, from its last line at y upwards."""
        rng, size = self.rng, self.size
        bold = self.fonts.get(self.family, "bold", size * rng.choice([1, 1, 1.15]))
        longest = max(4, int(self.width / size / 5))
        for n in range(rng.randint(1, 6)):
            text = words(rng, 3, longest)
            look = bold if n or rng.random() < 0.5 else self.fonts.get(self.family, "italic", size)
            text = text.upper() if look is bold and rng.random() < 0.7 else text
            x = (xs[0] + xs[-1] - self.fonts.width(look, text)) / 2 if rng.random() < 0.85 else xs[0]
            self.put((x, y), text, self.ink, look)
            y -= self.lead

    def surroundings(self, margins):
        """Lines of text above and below, as far as the cut shows them; stamps and notes by pen."""
        rng, size, left, decision = self.rng, self.size, margins[0], self.table.template == "decision"
        xs, ys = self.xs + left, self.ys + margins[1]
        font = self.fonts.get(self.family, rng.choice(["", "bold", "italic"]), size)
        gap = rng.uniform(1.2, 2.2) * size
        count = max(3, int(self.width / size / 2.6))
        if rng.random() < (0.4 if decision else 0.08):  # the page's number alone
            text = rng.choice(["%d", "%d", "- %d -"]) % rng.randint(2, 40)
            x = (self.width - self.fonts.width(font, text)) / 2
            self.put((x, ys[0] - rng.uniform(0.4, 4) * size - size), text, self.ink, font)
        elif decision and rng.random() < 0.6:
            self.title(ys[0] - rng.uniform(0.5, 2.5) * size - size, xs)
        elif rng.random() < 0.6:
            y, short = ys[0] - gap - size, rng.random() < 0.6
            while y > -size:
                text = words(rng, 2, max(3, count // 3)) if short else words(rng, count, count)
                places = [xs[0], (self.width - self.fonts.width(font, text)) / 2, xs[-1] - self.fonts.width(font, text)]
                x = rng.choice(places) if short else xs[0] - rng.choice([0, 0, left])
                self.put((x, y), text, self.ink, font)
                y -= self.lead * rng.choice([1, 1, 1.5])
        if rng.random() < 0.6:
            y = ys[-1] + gap
            while y < self.height:
                text = words(rng, 2, count) if rng.random() < 0.4 else words(rng, count, count)
                self.put((xs[0] - rng.choice([0, 0, left]), y), text, self.ink, font)
                y += self.lead * rng.choice([1, 1, 1.5])
        if rng.random() < 0.06:
            self.pt = size / 11
            self.seal(rng.uniform(0, self.width), rng.uniform(0.3, 1.1) * self.height)
            self.pt = 1
        if rng.random() < 0.04:
            for _ in range(rng.randint(1, 4)):
                x = rng.uniform(0, self.width * 0.7)
                self.handwriting(x, x + rng.uniform(3, 8) * size, rng.uniform(0, self.height - 2 * size))


def scan(rng, sheet):
    """The sheet as a scanner gives it, shrunk to the size that the network sees; its skew and the scale."""
    noise = np.random.default_rng(rng.getrandbits(32))
    image = np.asarray(sheet.image)
    h, w = image.shape[:2]
    clean = rng.random() < 0.3
    angle = 0.0 if clean else math.radians(max(-2.0, min(2.0, rng.choice([0, rng.gauss(0, 0.25), rng.gauss(0, 0.9)]))))
    if angle:
        matrix = cv2.getRotationMatrix2D((w / 2, h / 2), -math.degrees(angle), 1)
        image = cv2.warpAffine(image, matrix, (w, h), flags=cv2.INTER_LINEAR, borderMode=cv2.BORDER_REPLICATE)
    if not clean and rng.random() < 0.15:  # fax or black-and-white scan
        grey = cv2.cvtColor(image, cv2.COLOR_RGB2GRAY).astype(np.int16) + noise.integers(-25, 26, (h, w))
        image = np.repeat(((grey > rng.randint(120, 200)) * 255).astype(np.uint8)[..., None], 3, 2)
    scale = SIDE / max(w, h)
    width, height = max(1, round(w * scale)), max(1, round(h * scale))
    if rng.random() < 0.3 or scale > 1:
        image = cv2.resize(image, (width, height), interpolation=cv2.INTER_LINEAR)
    elif rng.random() < 0.5:
        image = np.asarray(Image.fromarray(image).resize((width, height), Image.BILINEAR))
    else:
        image = cv2.resize(image, (width, height), interpolation=cv2.INTER_AREA)
    image = image.astype(np.float32)
    if not clean:
        if rng.random() < 0.1:  # the other side shows through
            image -= (255 - cv2.GaussianBlur(image[:, ::-1], (0, 0), rng.uniform(0.5, 1.5))) * rng.uniform(0.04, 0.15)
        if rng.random() < 0.3:
            light = cv2.resize(
                noise.uniform(rng.uniform(0.6, 0.9), 1, (3, 3)).astype(np.float32),
                (width, height),
                interpolation=cv2.INTER_CUBIC,
            )
            image *= light[..., None]
        if rng.random() < 0.12:  # the shadow of a book's fold
            shade = 1 - rng.uniform(0.2, 0.6) * np.exp(-np.arange(width) / rng.uniform(10, 70))
            image *= (shade if rng.random() < 0.5 else shade[::-1])[None, :, None]
        if rng.random() < 0.1:  # stripes of a dirty scanner
            for _ in range(rng.randint(1, 3)):
                x = rng.randint(0, max(1, width - 3))
                image[:, x : x + rng.randint(1, 2)] -= rng.uniform(20, 110)
        if rng.random() < 0.1:
            for _ in range(rng.randint(5, 50)):
                cv2.circle(
                    image,
                    (rng.randint(0, width), rng.randint(0, height)),
                    rng.choice([0, 0, 1]),
                    (rng.uniform(20, 160),) * 3,
                    -1,
                )
        if rng.random() < 0.35:
            image = cv2.GaussianBlur(image, (0, 0), rng.uniform(0.3, 0.9))
        low, high = rng.uniform(0, 70), rng.uniform(215, 255)
        image = low + image * (high - low) / 255
        image += noise.normal(0, rng.choice([0, 2, 5, 9]), image.shape[:2])[..., None]
    image = image.clip(0, 255).astype(np.uint8)
    if not clean and rng.random() < 0.4:
        image = cv2.imdecode(cv2.imencode(".jpg", image, [cv2.IMWRITE_JPEG_QUALITY, rng.randint(35, 85)])[1], 1)
    return image, angle, width / w, height / h


class Prose(Page):
    """A cutting of ordinary text: paragraphs, lists, headings, signers side by side."""

    def __init__(self, rng, fonts):
        super().__init__(rng, fonts)
        self.width, self.height = round(rng.uniform(300, 900)), round(rng.uniform(120, 1100))
        self.image = Image.new("RGB", (self.width, self.height), (255, 255, 255))
        self.draw, self.pt, self.english = ImageDraw.Draw(self.image), rng.uniform(1.2, 1.7), False
        y, left, right = rng.uniform(-10, 40), rng.uniform(0, 60), self.width - rng.uniform(0, 60)
        while y < self.height:
            kind = rng.choice(["text", "text", "text", "text", "title", "items", "signers"])
            if kind == "signers":
                middle = (left + right) / 2
                for _ in range(rng.randint(1, 3)):
                    low = [
                        self.write(None, a, b, y, self.words(2, 4), align="center", style=rng.choice(["", "bold"]))
                        for a, b in ((left, middle), (middle, right))
                    ]
                    y = max(low) + rng.choice([0, 0, 3]) * self.line
            elif kind == "items":
                for _ in range(rng.randint(2, 6)):
                    y = self.write(
                        None, left, right, y, rng.choice(["- ", "+ ", "a) ", "1. "]) + self.words(3, 12), align="left"
                    )
            else:
                y = self.write(
                    None,
                    left,
                    right,
                    y,
                    self.words(*((3, 9) if kind == "title" else (15, 70))),
                    align="center" if kind == "title" else None,
                    style="bold" if kind == "title" else "",
                )
            y += rng.choice([0, 0.3, 0.8]) * self.line


def make(rng, fonts):
    if rng.random() < 0.03:
        image, angle, _, _ = scan(rng, Prose(rng, fonts))
        return image, dict(
            angle=round(angle, 5), xs=[-90, -50], ys=[-90, -50], cells=[[0, 0, 1, 1]], head=0, kind="none"
        )
    while True:
        table = Table(rng)
        sheet = Sheet(rng, fonts, table, rng.randint(13, 20))
        size, wide, high = sheet.size, sheet.xs[-1], sheet.ys[-1]
        most = rng.choice([1, 1, 2.5])
        margins = [rng.uniform(0.1, 1.8) * size * rng.choice([1, most]) for _ in range(4)]
        if table.template == "decision" and rng.random() < 0.6:
            margins = [
                rng.uniform(0.2, 6) * size,
                rng.choice([1, 4, 12]) * rng.uniform(0.2, 1) * size,
                rng.uniform(0.2, 6) * size,
                rng.choice([1, 10]) * rng.uniform(0.2, 1) * size,
            ]
        elif rng.random() < 0.06:  # the table stands alone on a whole page
            margins = [
                rng.uniform(2, 6) * size,
                rng.uniform(2, 25) * size,
                rng.uniform(2, 6) * size,
                rng.uniform(2, 25) * size,
            ]
        if rng.random() < 0.15:  # cut closely, at times too closely
            margins = [rng.uniform(0, 0.3) * size for _ in margins]
        if rng.random() < 0.12:
            margins[rng.randrange(4)] = rng.uniform(-0.2, 0.1) * size
        if table.blank and not sheet.rule["rows"]:
            continue
        longest = max(wide + margins[0] + margins[2], high + margins[1] + margins[3])
        if longest / size > 96 or np.diff(sheet.ys).min() * SIDE / longest < 7 or table.rows > 40:
            continue
        paper = (255, 255, 255) if rng.random() < 0.8 else tuple(rng.randint(235, 255) for _ in range(3))
        sheet.paint(margins, paper)
        sheet.surroundings(margins)
        image, angle, sx, sy = scan(rng, sheet)
        cells = sorted(c["at"] for c in table.cells)
        return image, dict(
            angle=round(angle, 5),
            xs=[round(float(x) * sx, 2) for x in sheet.true_x],
            ys=[round(float(y) * sy, 2) for y in sheet.true_y],
            cells=cells,
            head=table.head,
            kind=sheet.kind,
        )


def worker(job):
    number, options = job
    cv2.setNumThreads(1)
    rng = random.Random(options.seed * 1000 + number)
    fonts = Fonts(HELDOUT_FAMILIES if options.heldout else FAMILIES)
    with open(os.path.join(options.out, "%d-%d.jsonl" % (options.seed, number)), "w") as index:
        for n in range(number, options.count, options.workers):
            image, truth = make(rng, fonts)
            truth["file"] = "%d-%06d.jpg" % (options.seed, n)
            cv2.imwrite(os.path.join(options.out, truth["file"]), image[..., ::-1], [cv2.IMWRITE_JPEG_QUALITY, 94])
            index.write(json.dumps(truth) + "\n")
            index.flush()


if __name__ == "__main__":
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    parser.add_argument("out")
    parser.add_argument("--count", type=int, default=30000)
    parser.add_argument("--workers", type=int, default=os.cpu_count())
    parser.add_argument("--seed", type=int, default=1)
    parser.add_argument("--heldout", action="store_true", help="draw with fonts that training never has")
    options = parser.parse_args()
    os.makedirs(options.out, exist_ok=True)
    with multiprocessing.Pool(options.workers) as pool:
        pool.map(worker, [(n, options) for n in range(options.workers)], chunksize=1)
