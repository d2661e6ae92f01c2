"""Papers about made-up people as the program reads them, and what the network sees of them.

papers.txt.xz holds a page after each blank line: the kind of paper, then a line for each line of text or cell, its
parts parted by tabs: its box in 1/10000 of the page, its place in a table (table, row, end, column, end), its words
("⏎" where it breaks), and for each word what it is: 0 nothing, 1 to 8 a category, 9 personal, - either.
"""
import lzma
import os

import numpy as np

from people.network import LETTERS


def read_pages(path=os.path.join(os.path.dirname(__file__), "papers.txt.xz")):
    """Kinds and texts; lines_of() takes a text apart. All of them as lines would fill the memory."""
    with lzma.open(path, "rt", encoding="utf-8") as file:
        pages = [page.strip("\n").partition("\n") for page in file.read().split("\n\n")]
    return [(kind, lines) for kind, _, lines in pages if lines]


def lines_of(page):
    """Box, cell, words and marks of each line."""
    for line in page.split("\n"):
        box, cell, text, marks = line.split("\t")
        yield [int(n) / 1e4 for n in box.split()], [int(n) for n in cell.split()], text.split(" "), marks


def find_neighbors(boxes, cells):
    """The lines above, below, left and right, the head of the column and that of the row; or their number."""
    count = len(boxes)
    x0, y0, x1, y1 = boxes.T
    middle, height = (y0 + y1) / 2, np.maximum(y1 - y0, 0.006)
    table, row, row_end, column, column_end = cells.T
    found = np.full((count, 6), count)
    for i in range(count):
        meets = np.minimum(x1[i], x1) > np.maximum(x0[i], x0)
        beside = np.minimum(y1[i], y1) - np.maximum(y0[i], y0) > 0.35 * np.minimum(height[i], height)
        same = (table == table[i]) & (table[i] >= 0)
        for k, (stands, distance) in enumerate((
            (meets & (middle < y0[i]), -middle),
            (meets & (middle > y1[i]), middle),
            (beside & (x1 <= x0[i] + 0.01) & (x0 < x0[i]), -x1),
            (beside & (x0 >= x1[i] - 0.01) & (x0 > x0[i]), x0),
            (same & (column <= column[i]) & (column[i] < column_end) & (row < row[i]), row),
            (same & (row <= row[i]) & (row[i] < row_end) & (column < column[i]), column),
        )):
            stands = np.flatnonzero(stands & (np.arange(count) != i))
            if len(stands):
                found[i, k] = stands[np.argmin(distance[stands])]
    return found


def spell(word, alphabet):
    """Numbers of its letters, 1 for one that the alphabet lacks."""
    seen = word if len(word) <= LETTERS else word[:LETTERS - 4] + word[-4:]
    return [alphabet.find(letter) + 2 if letter in alphabet else 1 for letter in seen] + [0] * (LETTERS - len(seen))


def see(lines, alphabet):
    """What word_judge.cpp tells the network of a page, and what its words are."""
    letters, words, spans, marks, rows = [], [], [], [], []
    for i, (_, _, text, mark) in enumerate(lines):
        first = len(words)
        begins = 1
        for word in text:
            if word == "⏎":
                begins = 2
                continue
            if begins and words:
                words[-1][3] = 1
            letters.append(spell(word, alphabet))
            words.append([i, begins == 1, begins == 2, 0])
            begins = 0
        spans.append([first, len(words)])
        marks += [9 if m == "9" else -1 if m == "-" else int(m) for m in mark]
        rows.append(1 + text.count("⏎"))
    words[-1][3] = 1
    boxes = np.array([line[0] for line in lines], np.float32)
    cells = np.array([line[1] or [-1] * 5 for line in lines])
    heights = (boxes[:, 3] - boxes[:, 1]) / np.array(rows)
    usual = max(np.sort(heights)[len(heights) // 2], 1e-4)
    in_table = cells[:, 0] >= 0
    places = np.column_stack([
        boxes[:, :2], boxes[:, 2] - boxes[:, 0], np.clip(heights / usual, 0.3, 3) - 1, in_table,
        in_table & (cells[:, 1] == 0), in_table & (cells[:, 3] == 0)
    ])
    numbers = {}
    columns = [[numbers.setdefault((c[0], c[3]), len(numbers)) if c[0] >= 0 else len(lines)] for c in cells]
    return {
        "letters": np.array(letters, np.int16), "words": np.array(words, np.float32), "places": places.astype(np.float32),
        "neighbors": find_neighbors(boxes, cells), "columns": np.array(columns), "spans": np.array(spans)
    }, np.array(marks)
