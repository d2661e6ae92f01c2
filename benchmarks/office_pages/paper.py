"""A sheet typeset as a Word file, which remembers its paragraphs, its tables and who signs it."""
import io
import re

import cv2
import numpy as np
from docx import Document
from docx.enum.section import WD_SECTION
from docx.enum.table import WD_TABLE_ALIGNMENT
from docx.enum.text import WD_ALIGN_PARAGRAPH, WD_TAB_ALIGNMENT, WD_TAB_LEADER
from docx.oxml import OxmlElement
from docx.oxml.ns import nsmap, qn
from docx.shared import Cm, Pt, RGBColor

nsmap["m"] = "http://schemas.openxmlformats.org/officeDocument/2006/math"

ALIGN = {
    "left": WD_ALIGN_PARAGRAPH.LEFT, "center": WD_ALIGN_PARAGRAPH.CENTER, "right": WD_ALIGN_PARAGRAPH.RIGHT, "both":
    WD_ALIGN_PARAGRAPH.JUSTIFY
}
RULES = {  # which edges a table has, and of which kind
    "grid": dict.fromkeys(("top", "left", "bottom", "right", "insideH", "insideV"), "single"),
    "dotted": dict.fromkeys(("top", "left", "bottom", "right", "insideH", "insideV"), "dotted"),
    "dots between": {**dict.fromkeys(("top", "left", "bottom", "right", "insideV"), "single"), "insideH": "dotted"},
    "rows": dict.fromkeys(("top", "bottom", "insideH"), "single"),
    "columns": dict.fromkeys(("top", "left", "bottom", "right", "insideV"), "single"),
    "frame": dict.fromkeys(("top", "left", "bottom", "right"), "single"),
    "none": {},
}


def element(parent, name, **attributes):
    child = OxmlElement(name)
    for key, value in attributes.items():
        child.set(qn(f"{name[0]}:{key}"), str(value))
    parent.append(child)
    return child


class Paper:
    def __init__(self, rng, room, look):
        """`room` below 1 asks for a shorter text, since the last try ran over the page."""
        self.rng, self.room, self.look = rng, room, look
        self.texts, self.formulas, self.tables, self.signers = [], [], [], []
        self.ground, self.ink = (255, 255, 255), (0, 0, 0)  # of the whole sheet, as red, green, blue
        self.document = Document()
        section = self.document.sections[0]
        section.page_width, section.page_height = Cm(21), Cm(29.7)
        section.left_margin, section.right_margin = Cm(rng.uniform(2, 3)), Cm(rng.uniform(1.4, 2))
        section.top_margin = section.bottom_margin = Cm(rng.uniform(1.4, 2))
        self.width = (section.page_width - section.left_margin - section.right_margin) / Cm(1)
        # Debian's Liberation lacks half of the Vietnamese letters, which then come in another face, as words apart.
        self.font = rng.choice(["Tinos"] * 4 + ["Arimo"] * 3)
        self.size = rng.choice([11, 12, 12, 13, 13]) - ("Sans" in self.font or self.font == "Arimo")
        style = self.document.styles["Normal"]
        style.font.name, style.font.size = self.font, Pt(self.size)
        style.element.rPr.rFonts.set(qn("w:eastAsia"), self.font)
        style.paragraph_format.space_after = Pt(rng.choice([2, 4, 6]))
        style.paragraph_format.line_spacing = rng.choice([1, 1.05, 1.15])
        self.place = self.document

    def sheet(self, width, height, margin):
        """Another size than A4, in centimetres."""
        section = self.document.sections[0]
        section.page_width, section.page_height = Cm(width), Cm(height)
        section.left_margin = section.right_margin = section.top_margin = section.bottom_margin = Cm(margin)
        self.width = width - 2 * margin

    def face(self, font, size, spacing=1.0):
        style = self.document.styles["Normal"]
        self.font, self.size = font, size
        style.font.name, style.font.size = font, Pt(size)
        style.element.rPr.rFonts.set(qn("w:eastAsia"), font)
        style.paragraph_format.line_spacing, style.paragraph_format.space_after = spacing, Pt(0)

    def many(self, low, high):
        return max(2, round(self.rng.randint(low, high) * self.room))

    def line(self, text="", align="left", **look):
        self.write(self.place.add_paragraph(), text, align, **look)

    def lines(self, *texts, **look):
        for text in texts:
            self.line(text, **look)

    def prose(self, text, indent=1.0):
        self.line(text, "both", indent=indent)

    def write(self, paragraph, text, align="left", size=0, bold=False, italic=False, under=False, indent=0, left=0,
              before=None, after=None, color=None):
        """Sets `text` with **bold** and _italic_ parts; a tab ends a line of dots at the right margin."""
        self.texts.append(re.sub(r"\*\*|\b_|_\b", "", text))
        form = paragraph.paragraph_format
        paragraph.alignment = ALIGN[align]
        form.first_line_indent, form.left_indent = Cm(indent), Cm(left)
        if before is not None:
            form.space_before = Pt(before)
        if after is not None:
            form.space_after = Pt(after)
        if "\t" in text:
            stops = text.count("\t")
            for stop in range(1, stops + 1):
                form.tab_stops.add_tab_stop(Cm(self.width * stop / stops), WD_TAB_ALIGNMENT.LEFT, WD_TAB_LEADER.DOTS)
        for part in re.split(r"(\*\*.+?\*\*|\b_.+?_\b)", text):
            if not part:
                continue
            strong, slanted = part.startswith("**"), part.startswith("_") and part.endswith("_") and len(part) > 2
            run = paragraph.add_run(part.strip("*") if strong else part.strip("_") if slanted else part)
            run.bold, run.italic, run.underline = bold or strong, italic or slanted, under
            if size:
                run.font.size = Pt(size)
            if color or self.look.ink:
                run.font.color.rgb = RGBColor.from_string(color or self.look.ink)

    def grid(self, rows, widths, rules):
        table = self.place.add_table(rows, len(widths))
        table.autofit = False
        table.alignment = WD_TABLE_ALIGNMENT.CENTER
        total = sum(widths)
        for column, share in enumerate(widths):
            table.columns[column].width = Cm(self.width * share / total)
            for cell in table.columns[column].cells:
                cell.width = Cm(self.width * share / total)
        edges = element(table._tbl.tblPr, "w:tblBorders")
        for edge in ("top", "left", "bottom", "right", "insideH", "insideV"):
            if edge in RULES[rules]:
                element(edges, f"w:{edge}", val=RULES[rules][edge], sz=self.rng.choice([4, 4, 6, 8]), space=0,
                        color=self.look.rules)
        return table

    def sides(self, *columns, widths=None):
        """Texts side by side without rules: each column is a list of (text, look)."""
        table = self.grid(1, widths or [1] * len(columns), "none")
        for cell, column in zip(table.rows[0].cells, columns):
            for index, (text, look) in enumerate(column):
                paragraph = cell.paragraphs[0] if index == 0 else cell.add_paragraph()
                self.write(paragraph, text, **{"align": "center", "after": 0, **look})
        self.gap(4)

    def gap(self, points):
        self.line("", size=2, after=points)

    def table(self, rows, widths, rules="grid", align="", size=0, head=1, turned=False, pad=0):
        """`rows` of texts; None goes on the cell to its left, "^" the one above. `align` has l, c or r for each column."""
        size = size or self.size - 1
        if self.look.alike and all(re.fullmatch(r"\d+(\.\d+)+", row[-1] or "") for row in rows[head:]):
            return self.lines(*(f"- Mức {index}: {row[-1]} đồng" for index, row in enumerate(rows[head:], 1)))
        table = self.grid(len(rows), widths, "none" if self.look.bare and head and len(widths) < 9 else rules)
        for r, row in enumerate(rows):
            for c, text in enumerate(row):
                if text is None or text == "^":
                    continue
                last_column, last_row = c, r
                while last_column + 1 < len(row) and row[last_column + 1] is None:
                    last_column += 1
                while last_row + 1 < len(rows) and rows[last_row + 1][c] == "^":
                    last_row += 1
                cell = table.cell(r, c)
                if (last_row, last_column) != (r, c):
                    cell = cell.merge(table.cell(last_row, last_column))
                side = {"l": "left", "c": "center", "r":
                        "right"}[align[c] if align and r >= head else "c" if r < head else "l"]
                for index, part in enumerate(text.split("\n")):
                    paragraph = cell.paragraphs[0] if index == 0 else cell.add_paragraph()
                    self.write(paragraph, part, side, size=size, bold=r < head, before=pad, after=pad,
                               color=self.look.head[1] if r < head else None)
                if ground := self.look.head[0] if r < head else self.look.rows[r % 2]:
                    self.fill(cell, ground)
                if r < head:
                    element(cell._tc.get_or_add_tcPr(), "w:vAlign", val="center")
                if turned and r < head and len(text) > 5:
                    element(cell._tc.get_or_add_tcPr(), "w:textDirection", val="btLr")
            if turned and r < head:
                table.rows[r].height = Cm(3.2)
        self.tables.append([["" if text in (None, "^") else re.sub(r"\*\*|\n", " ", text).strip() for text in row]
                            for row in rows])
        self.gap(4)

    def box(self, cell):
        """Rules around one cell of a grid without rules."""
        edges = element(cell._tc.get_or_add_tcPr(), "w:tcBorders")
        for edge in ("top", "left", "bottom", "right"):
            element(edges, f"w:{edge}", val="single", sz=8, space=0, color="000000")

    def fill(self, cell, color):
        element(cell._tc.get_or_add_tcPr(), "w:shd", val="clear", color="auto", fill=color)

    def picture(self, width, height):
        """A landscape with hills and a sun, in centimetres."""
        rng = self.rng
        across, down = int(width * 60), int(height * 60)
        image = np.full((down, across, 3), [rng.randint(120, 230) for _ in range(3)], np.float32)
        image *= np.linspace(1.1, 0.8, down, dtype=np.float32)[:, None, None]
        cv2.circle(image, (rng.randrange(across), down // 4), down // 9, [rng.randint(150, 255) for _ in range(3)], -1)
        for low in (0.45, 0.6, 0.75):
            steps = np.arange(across) / across
            line = down * (low + 0.1 * np.sin(steps * rng.uniform(4, 16) + rng.uniform(0, 6)))
            hill = np.int32([*zip(range(across), line), (across, down), (0, down)])
            cv2.fillPoly(image, [hill], [rng.randint(20, 200) for _ in range(3)])
        image += np.random.default_rng(rng.getrandbits(32)).normal(0, 9, image.shape)
        self.show(image.clip(0, 255).astype(np.uint8), width, height)

    def code(self, width, height):
        """A code to scan, in centimetres: squares, or bars where it is wide."""
        rng, down = np.random.default_rng(self.rng.getrandbits(32)), 29 if width < 2 * height else 1
        cells = rng.integers(0, 2, (down, 29 if down > 1 else 95), np.uint8) * 255
        self.show(cells.repeat(8, 1).repeat(8 if down > 1 else 60, 0), width, height)

    def show(self, image, width, height):
        data = cv2.imencode(".png", image)[1]
        self.place.add_paragraph().add_run().add_picture(io.BytesIO(data.tobytes()), Cm(width), Cm(height))

    def formula(self, text, align="center"):
        """Sets a formula on a line of its own: "{a//b}" is a fraction, "{√a}" a root, "{a^b}" and "{a_b}" raise and
        lower `b`."""
        self.formulas.append(text)
        paragraph = self.place.add_paragraph()
        paragraph.alignment = ALIGN[align]
        math = element(paragraph._p, "m:oMath")
        self.set_formula(math, text)

    def set_formula(self, parent, text):
        while text:
            depth, end = 0, 0
            if text[0] != "{":
                end = text.find("{") if "{" in text else len(text)
                element(element(parent, "m:r"), "m:t").text = text[:end]
                text = text[end:]
                continue
            for end, letter in enumerate(text):
                depth += (letter == "{") - (letter == "}")
                if not depth:
                    break
            inner, text = text[1:end], text[end + 1:]
            if inner[0] == "√":
                root = element(parent, "m:rad")
                element(element(root, "m:radPr"), "m:degHide", val="1")
                element(root, "m:deg")
                self.set_formula(element(root, "m:e"), inner[1:])
                continue
            cut, depth = 0, 0
            for cut, letter in enumerate(inner):
                depth += (letter == "{") - (letter == "}")
                if not depth and (letter in "^_" or inner.startswith("//", cut)):
                    break
            name, one, other = {"/": ("m:f", "m:num", "m:den"), "^": ("m:sSup", "m:e", "m:sup"),
                                "_": ("m:sSub", "m:e", "m:sub")}[inner[cut]]
            whole = element(parent, name)
            self.set_formula(element(whole, one), inner[:cut])
            self.set_formula(element(whole, other), inner[cut + 1:].lstrip("/"))

    def columns(self, count):
        """What follows runs in columns, as in newspapers."""
        columns = self.document.add_section(WD_SECTION.CONTINUOUS)._sectPr.xpath("./w:cols")[0]
        columns.set(qn("w:num"), str(count))
        columns.set(qn("w:space"), "480")

    def state(self, office, number="", over="", place="", date=""):
        """The letterhead of Vietnamese papers: who writes on the left, the state and its motto on the right."""
        small = self.size - 1
        left = [(over.upper(), {"size": small})] if over else []
        left += [(office.upper(), {"size": small, "bold": True}), ("–––––––––", {"size": 8})]
        left += [(number, {"size": small})] if number else []
        right = [("CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", {"size": small - 1, "bold": True}),
                 ("Độc lập - Tự do - Hạnh phúc", {"size": small, "bold": True, "under": self.rng.random() < 0.5})]
        if not right[1][1]["under"]:
            right.append(("––––––––––––––––", {"size": 8}))
        if date:
            right.append((f"{place}, {date}", {"size": small, "italic": True}))
        self.sides(left, right, widths=[4.2, 5.8])

    def title(self, text, below="", size=0):
        self.line(text, "center", bold=True, size=size or self.size + self.rng.choice([1, 2, 4]), before=6, after=2)
        if below:
            self.line(below, "center", bold=self.rng.random() < 0.5, italic=self.rng.random() < 0.3, after=8)

    def signed(self, *signers, recipients=None, room=None):
        """`signers` are (office, note below it, name); `recipients` stand to their left in small letters."""
        columns = []
        if recipients:
            columns.append([("Nơi nhận:", {"align": "left", "bold": True, "italic": True, "size": self.size - 2})] +
                           [(f"- {one};", {"align": "left", "size": self.size - 2}) for one in recipients])
        empty = [("", {})] * (room or self.rng.choice([3, 3, 4]))
        for office, note, name in signers:
            column = [(part, {"bold": True, "size": self.size if len(signers) < 4 else self.size - 2})
                      for part in office.split("\n")]
            if note:
                column.append((note, {"italic": True, "size": self.size - 2}))
            columns.append(column + empty +
                           [(name, {"bold": True, "size": self.size if len(signers) < 4 else self.size - 2})])
            self.signers.append({"office": office.split("\n"), "name": name})
        if len(columns) == 1:
            columns = [[("", {})], columns[0]]
        self.sides(*columns)
