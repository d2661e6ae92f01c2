"""Lines of papers that are rare in offices and easily misread, each kind with its faces and its own way of ageing: heads of
tables in white on a coloured ground, what programs print, on screens and on striped paper, and English on copies of copies."""
import functools
import glob
import os
import re
import unicodedata

import cv2
import numpy as np

from lines.alphabet import clean

SAME_WIDTH = {"Liberation Mono": 3, "Cousine": 2, "DejaVu Sans Mono": 3, "FreeMono": 2, "TeX Gyre Cursor": 2}
SAME_WIDTH_UNSEEN = {"Noto Sans Mono": 1}
SANS = {"Liberation Sans": 4, "Arimo": 3, "Carlito": 3, "DejaVu Sans": 2, "Roboto": 2, "Noto Sans": 2, "FreeSans": 1, "Lato": 1,
        "TeX Gyre Heros": 1, "Inter": 1, "Liberation Serif": 1, "Tinos": 1}
SANS_UNSEEN = {"Open Sans": 1, "DejaVu Sans Condensed": 1, "Liberation Sans Narrow": 1}
HEADS = (
    "STT,STT,STT,STT,TT,TT,TT,Stt,Số TT,ĐVT,ĐVT,ĐVT,Đvt,SL,SL,SL,Đơn giá,Đơn giá,Thành tiền,Thành tiền,Số lượng,Đơn vị tính,Tên "
    "hàng,Tên hàng hóa,Tên hàng hoá dịch vụ,Mã hàng,Mã số,Mã NV,Mã SP,Mã,Tên,Nội dung,Diễn giải,Chỉ tiêu,Hạng mục,Ghi chú,Họ và "
    "tên,Họ tên,Ngày sinh,Chức vụ,Phòng ban,Bộ phận,Ngày,Thời gian,Địa điểm,Số tiền,Tổng,Tổng cộng,Cộng,Nợ,Có,TK,TKĐƯ,Số dư,Thuế,"
    "VAT,Thuế suất,Chiết khấu,Quý,Năm,Tháng,Kỳ,Kỳ này,Kỳ trước,Lớp,Điểm,ĐTB,Xếp loại,Kết quả,KL,Khối lượng,Kích thước,Quy cách,Xuất "
    "xứ,Bảo hành,Tỷ lệ,Tỷ trọng,%,MST,SĐT,Điện thoại,Email,Địa chỉ,Giá bán,Giá,Tồn,Nhập,Xuất,Tồn đầu,Tồn cuối,Trạng thái,Người "
    "lập,Thứ,Ca,Tiết,Môn,Vật tư,Chủng loại,Dịch vụ,Kế hoạch,Thực hiện,So sánh,KH,TH,TT/KH,CT,HĐ,Số HĐ,Số CT,No.,No,Item,Description,"
    "Qty,Unit,Unit price,Amount,Total,Date,Name,Code,Status,Price,Remarks"
).split(",")


def bare(text):
    """The text as machines print it that know no marks."""
    return "".join(c for c in unicodedata.normalize("NFD", text.replace("đ", "d").replace("Đ", "D")) if not unicodedata.combining(c))


def head(rng, wording):
    text = rng.choice(HEADS) if rng.random() < 0.85 else " ".join(wording.real(rng, rng.randint(1, 3))).capitalize()
    if rng.random() < 0.12:
        text += " " + rng.choice(HEADS)
    elif rng.random() < 0.12:
        text += rng.choice([" (đồng)", " (VNĐ)", " (%)", " (m²)", " (kg)", " 2024", " 2025", " (1)", " (cm)", " (đ)"])
    return text.upper() if rng.random() < 0.35 else text


def source(rng, wording):
    """A line of a program."""
    below, pick, name = rng.randrange, rng.choice, lambda: wording.name_in_program(rng)
    short = lambda: pick([pick("ijknxyabstp"), pick("ijknxyabstp"), name(), name()])
    value = lambda: pick([str(below(10)), str(below(1000)), "0x%X" % below(2**32), "0x%02x" % below(256), "NULL", "None", "true", "nullptr",
                          '"%s"' % name(), "'%s'" % name(), "%s[%s]" % (name(), pick("ijk0")), "%s(%s)" % (name(), short()), short()])
    compare = "%s %s %s" % (short(), pick(["==", "!=", "<=", ">=", "<", ">", "&&", "||"]), value())
    return pick(
        [
            "if (%s) {" % compare,
            "if %s:" % compare,
            "while (%s)" % compare,
            "} else if (%s) {" % compare,
            "for (int i = 0; i < %s; %s) {" % (short(), pick(["i++", "++i", "i += 2"])),
            "for %s in %s:" % (short(), pick(["range(%s)" % value(), name(), "%s.items()" % name()])),
            "%s->%s = %s;" % (short(), name(), value()),
            "%s.%s(%s, %s);" % (short(), name(), value(), value()),
            "std::%s<%s> %s;" % (pick(["vector", "string", "map", "unique_ptr"]), pick(["int", "double", "std::string"]), name()),
            "%s::%s(%s)" % (name().title().replace("_", ""), name(), value()),
            "def %s(%s, %s=%s):" % (name(), short(), short(), value()),
            "%s = %s %s %s" % (name(), short(), pick(["+", "-", "*", "/", "%"]), value()),
            "%s %s= %s" % (name(), pick("+-*/"), value()),
            "return %s%s" % (value(), pick([";", ""])),
            "import %s" % name(),
            "#include <%s.h>" % name(),
            "%s %s = %s;" % (pick(["int", "double", "char*", "auto", "const auto&", "bool", "float"]), name(), value()),
            'printf("%%d %%s\\n", %s, %s);' % (short(), short()),
            'print(f"%s: {%s}")' % (name(), short()),
            "%s[%s][%s] = %s;" % (short(), pick("ijk"), pick("ijk"), value()),
            "// " + " ".join(wording.real(rng, 1 + below(6))),
            "# " + " ".join(wording.real(rng, 1 + below(6))),
            "{ %s: %s, %s: %s }" % (name(), value(), name(), value()),
            pick(["}", "};", "});", "{", "*/", "/*", "else:", "} else {", "try {", "break;", "return 0;", "end", "fi", "done"]),
            "<%s %s=\"%s\">" % (name(), name(), value().strip('"')),
            "int main(int argc, char **argv)",
        ]
    )


def printed(rng, wording):
    """A line of a program's output."""
    below, pick, name = rng.randrange, rng.choice, lambda: wording.name_in_program(rng)
    clock = "%02d:%02d:%02d" % (below(24), below(60), below(60))
    path = "/%s" % "/".join(name() for _ in range(rng.randint(1, 4)))
    month = pick("Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec".split())
    return pick(
        [
            "%s %d %s %s %d %s %d %s %s"
            % ("".join(pick([c, "-"]) for c in pick("-d") + "rwxr-xr-x"), 1 + below(9), "root", pick(["root", "www"]), below(10**6), month, below(31), clock[:5], name()),
            "%s@%s:~%s" % (name(), name(), pick(["$ ", "# "])) + pick(["ls -la %s", "cd %s", "cat %s", "sudo rm -rf %s", "./%s"]) % path,
            "%s: %s: %s" % (name(), path, pick(["No such file or directory", "Permission denied", "command not found"])),
            'File "%s.py", line %d, in %s' % (path, below(2000), pick([name(), "<module>"])),
            "%s: %s" % (pick(["ValueError", "KeyError", "TypeError", "IndexError", "RuntimeError"]), " ".join(wording.real(rng, 1 + below(5)))),
            "[%s] %s %s=%d %s=%d" % (clock, pick(["INFO", "WARN", "ERROR", "DEBUG"]), name(), below(10**4), name(), below(100)),
            "0x%08x: %s" % (below(2**32), " ".join("%02x" % below(256) for _ in range(rng.randint(3, 10)))),
            " ".join("%d.%0*d" % (below(1000), rng.randint(1, 4), below(10)) for _ in range(rng.randint(2, 5))),
            " ".join(str(below(10 ** rng.randint(1, 7))) for _ in range(rng.randint(2, 6))),
            "%s %s %s" % (pick(["Reading", "Building", "Loading", "Writing", "Checking"]), path, pick(["... OK", "... done", "[%d%%]" % below(101)])),
            "%d packets transmitted, %d received, %d%% packet loss" % (below(9), below(9), below(101)),
            "%d.%d.%d.%d:%d -> %d.%d.%d.%d:%d" % (*(below(256) for _ in "abcd"), below(65536), *(below(256) for _ in "abcd"), below(65536)),
            "%s | %s | %d" % (name(), name(), below(1000)),
            "%s%s%s" % (pick(["Total", "Tong cong", "TONG CONG", name()]), pick([": ", " = ", " ", "........ "]), "{:,}".format(below(10**9))),
            "Process finished with exit code %d" % below(3),
            "%s v%d.%d.%d" % (name(), below(20), below(20), below(20)),
        ]
    )


def program(rng, wording):
    return rng.choice([source, source, printed, lambda rng, wording: wording.printed(rng)])(rng, wording)


def striped(rng, wording):
    """What banks, warehouses and machines print on endless paper: few of them know marks."""
    kind = rng.random()
    if kind < 0.3:
        return program(rng, wording)
    if kind < 0.5:
        return " ".join(wording.figures(rng) for _ in range(rng.randint(1, 4)))
    text = " ".join([*wording.real(rng, rng.randint(1, 6)), *([wording.figures(rng)] if rng.random() < 0.4 else [])])
    text = text if rng.random() < 0.4 else bare(text)
    return text.upper() if rng.random() < 0.5 else text


@functools.cache
def sentences():
    """English of letters, and of the licences that every system has: these read like contracts."""
    letters = glob.glob(os.path.join(os.path.dirname(__file__), "../wording/english-*.txt"))
    stretches = [line for name in 3 * letters for line in open(name, encoding="utf-8")]
    for name in glob.glob("/usr/share/common-licenses/*"):
        stretches += re.split(r"\n\s*\n", open(name, encoding="utf-8", errors="ignore").read())
    return [words for words in ((clean(stretch) or "").split() for stretch in stretches) if words]


def english(rng, wording):
    words, count = rng.choice(sentences()), rng.choice([1, 2, 3, 5, 7, 9, 11])
    start = rng.randrange(max(1, len(words) - count + 1))
    text = " ".join(words[start : start + count])
    return text.upper() if rng.random() < 0.06 else text


def on_colour(rng, noise, grey, capital):
    """White on a coloured ground, after that was turned round: few pixels, soft, with letters that run into each other."""
    h, w = grey.shape
    small = cv2.resize(grey, None, fx=(s := min(1, rng.uniform(7.5, 19) / capital)), fy=s, interpolation=cv2.INTER_AREA)
    small = cv2.GaussianBlur(small.astype(np.float32), (0, 0), rng.uniform(0.1, 0.75))
    small = 255 * (small / 255) ** rng.choice([1, rng.uniform(0.5, 1), rng.uniform(1, 2.5)])  # light spreads, or it drowns
    ink, paper = rng.choice([0, rng.uniform(0, 90)]), rng.choice([255, rng.uniform(170, 255)])
    small = ink + small * (paper - ink) / 255 + noise.standard_normal(small.shape, np.float32) * rng.choice([0, 2, 6])
    small = small.clip(0, 255).astype(np.uint8)
    if rng.random() < 0.7:
        small = cv2.imdecode(cv2.imencode(".jpg", small, [cv2.IMWRITE_JPEG_QUALITY, rng.randint(45, 92)])[1], 0)
    return cv2.resize(small, (w, h), interpolation=rng.choice([cv2.INTER_LINEAR, cv2.INTER_CUBIC]))


def in_dots(rng, noise, grey, capital):
    """Letters made of a printer's needles, 7 to 20 of them for a capital."""
    h, w = grey.shape
    needles = rng.choice([rng.uniform(7, 10), rng.uniform(10, 20)])
    pitch = capital / needles
    rows, columns = max(2, round(h / pitch)), max(2, round(w / pitch * rng.choice([1, 1, 1.5, 2])))
    dots, scale = cv2.resize(grey, (columns, rows), interpolation=cv2.INTER_AREA), 4
    dots = dots < 255 - rng.uniform(0.35, 0.6) * (255 - np.percentile(dots, 2))  # thin strokes count as well
    y, x = np.nonzero(dots)
    radius = rng.uniform(0.42, 0.75) * pitch
    picture = np.zeros((h * scale, w * scale), np.uint8)
    for cy, cx in zip((y + 0.5) * h / rows, (x + 0.5) * w / columns):
        cv2.circle(picture, (int(cx * scale), int(cy * scale)), max(1, round(radius * scale)), 255, -1)
    ink = cv2.resize(picture, (w, h), interpolation=cv2.INTER_AREA).astype(np.float32) / 255
    ribbon = cv2.resize(noise.random((3, max(2, w // 40)), np.float32), (w, h)) * rng.uniform(0, 0.35)  # worn here and there
    return (255 * (1 - ink * rng.uniform(0.7, 1) * (1 - ribbon))).astype(np.uint8)


def on_stripes(rng, grey, capital):
    """The paper's coloured bands: an edge of one may cross the row."""
    if rng.random() < 0.5:
        return grey
    stripe, at = np.ones((len(grey), 1), np.float32), rng.randrange(len(grey))
    stripe[slice(0, at) if rng.random() < 0.5 else slice(at, None)] = rng.uniform(0.75, 0.97)
    return (grey * stripe).astype(np.uint8)


class Rare:
    """A kind of lines: what they say, their faces, and what happens to them before they are read."""

    def __init__(self, rng, unseen):
        self.rng = rng
        self.kind = rng.choices([head, program, striped, english], [3, 4, 3, 3])[0]
        same_width = self.kind in (program, striped)
        self.even = same_width and rng.random() < 0.8  # its blanks are as wide as its letters
        self.families = {(True, False): SAME_WIDTH, (True, True): SAME_WIDTH_UNSEEN, (False, True): SANS_UNSEEN}.get(
            (same_width, unseen), SANS
        )
        if self.kind == english:
            self.families = None
        self.bold = self.kind == head and rng.random() < 0.85
        self.close = self.kind == head and rng.random() < 0.6

    def text(self, wording):
        return clean(self.kind(self.rng, wording))

    def age(self, noise, grey, capital, copied, age):
        rng = self.rng
        if self.kind == head:
            return on_colour(rng, noise, grey, capital) if rng.random() < 0.85 else age(rng, noise, grey, capital)
        if self.kind == striped:
            grey = on_stripes(rng, in_dots(rng, noise, grey, capital), capital)
        elif self.kind == program and rng.random() < 0.3:  # light on dark
            return on_colour(rng, noise, grey, capital)
        return (copied if rng.random() < 0.5 else age)(rng, noise, grey, capital)
