#!/usr/bin/env python3
"""Measures a whole recognition run beside ocrmypdf, on the same drawn scan.

    /usr/bin/python3 benchmarks/whole_run.py [--pages 20] [--keep FOLDER]

Draws office pages as a scanner gives them (300 dpi, slightly askew, noise, one page on its
side), lets both programs read them one after the other, and prints pages a minute, peak memory
over all processes and the share of words that came out right. Each runs three times: the first,
which also waits for the disk, shows the memory, the fastest counts. Needs the packages ocrmypdf, tesseract-ocr-vie, python3-pil, python3-numpy and fonts-croscore.
"""
import argparse
import collections
import os
import pathlib
import random
import shutil
import subprocess
import tempfile
import time
import unicodedata

import numpy as np
from PIL import Image, ImageDraw, ImageFont

ROOT = pathlib.Path(__file__).resolve().parent.parent
DPI = 300
WIDTH, HEIGHT = round(8.27 * DPI), round(11.69 * DPI)
LEFT, RIGHT, TOP, BOTTOM = 1.2 * DPI, 7.7 * DPI, 0.9 * DPI, 10.9 * DPI
SENTENCES = """
Căn cứ Luật Tổ chức chính quyền địa phương và các văn bản hướng dẫn thi hành, Ủy ban nhân dân huyện ban hành quy định này.
Bên bán có trách nhiệm giao hàng đúng chủng loại, số lượng và chất lượng đã thỏa thuận trong phụ lục kèm theo hợp đồng.
Các phòng, ban chuyên môn rà soát hồ sơ, tổng hợp ý kiến và báo cáo kết quả về Văn phòng trước ngày 15 hằng tháng.
Giá trị quyết toán công trình là 12.458.600.000 đồng, thấp hơn dự toán được duyệt 325.400.000 đồng.
Người lao động được nghỉ phép hưởng nguyên lương mười hai ngày làm việc trong một năm nếu làm đủ mười hai tháng.
Trường hợp phát sinh tranh chấp, hai bên ưu tiên thương lượng; nếu không thống nhất được thì đưa ra Tòa án có thẩm quyền.
Hồ sơ gồm đơn đề nghị, bản sao giấy chứng nhận đăng ký, sơ đồ mặt bằng và cam kết bảo vệ môi trường.
Doanh thu thuần quý III đạt 87,5 tỷ đồng, tăng 6,2% so với cùng kỳ năm trước nhờ mở rộng thị trường miền Trung.
Thủ trưởng các đơn vị chịu trách nhiệm phổ biến quyết định này đến toàn thể cán bộ, viên chức thuộc quyền quản lý.
Nhà thầu phải thực hiện đầy đủ biện pháp an toàn, che chắn khu vực thi công và hoàn trả mặt đường sau khi kết thúc.
Mức thu học phí năm học mới được giữ ổn định; học sinh thuộc hộ nghèo, cận nghèo được miễn giảm theo quy định.
Đề nghị các cơ quan, tổ chức, cá nhân có liên quan nghiêm túc thực hiện và phản ánh kịp thời những vướng mắc phát sinh.
""".split("\n")[1:-1]


def draw_page(rng):
    """A page of prose and a small table; its picture and its words."""
    face = ImageFont.truetype("/usr/share/fonts/truetype/croscore/Tinos-Regular.ttf", round(13 / 72 * DPI))
    page = Image.new("L", (WIDTH, HEIGHT), 255)
    pen, words, y = ImageDraw.Draw(page), [], TOP

    def write(x, text):
        pen.text((x, y), text, 25, face)
        words.extend(text.split())

    table_at = rng.uniform(TOP, BOTTOM - 1000)
    while y < BOTTOM - 100:
        if table_at is not None and y > table_at:
            columns = [LEFT, LEFT + 200, LEFT + 1150, RIGHT]
            for row in range(1, 8):
                pen.rectangle((LEFT, y, RIGHT, y + 75), outline=25, width=3)
                for x in columns[1:-1]:
                    pen.line((x, y, x, y + 75), 25, 3)
                for x, text in zip(columns, (str(row), "Vật tư loại %d" % rng.randint(1, 99),
                                             format(rng.randint(10 ** 5, 10 ** 9), ",").replace(",", "."))):
                    pen.text((x + 20, y + 8), text, 25, face)
                    words.extend(text.split())
                y += 75
            table_at, y = None, y + 60
        line, x = "", LEFT + 150
        for word in " ".join(rng.choices(SENTENCES, k=rng.randint(1, 4))).split():
            if face.getlength(line + " " + word) > RIGHT - x:
                write(x, line)
                line, x, y = "", LEFT, y + 78
            line = (line + " " + word).strip()
        write(x, line)
        y += 100
    return page, words


def scan(rng, page):
    page = page.rotate(rng.uniform(-1.5, 1.5), Image.BICUBIC, fillcolor=255)
    noise = np.random.default_rng(rng.getrandbits(32)).normal(0, 6, (HEIGHT, WIDTH))
    grey = np.asarray(page, np.float32) * 0.95 + noise
    return Image.fromarray(grey.clip(0, 255).astype(np.uint8))


def memory_of_tree(root):
    """Bytes that a process and all its children hold; what they share is counted once. The exact figures of
    the system would hold up whoever is measured."""
    children = collections.defaultdict(list)
    for entry in os.listdir("/proc"):
        try:
            fields = open(f"/proc/{entry}/stat").read().rsplit(")", 1)[1].split()
            children[int(fields[1])].append(int(entry))
        except (OSError, ValueError, IndexError):
            pass
    own, shared, queue = 0, 0, [root]
    while queue:
        process = queue.pop()
        queue += children[process]
        try:
            resident, mapped = map(int, open(f"/proc/{process}/statm").read().split()[1:3])
            own, shared = own + resident - mapped, max(shared, mapped)
        except (OSError, ValueError):
            pass
    return (own + shared) * os.sysconf("SC_PAGE_SIZE")


def run(command, folder, look_at_memory=False):
    """How long a command takes, and the most memory that was seen: looking takes time, too."""
    begin, peak = time.time(), 0
    process = subprocess.Popen(command, cwd=folder, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    while look_at_memory and process.poll() is None:
        peak = max(peak, memory_of_tree(process.pid))
        time.sleep(0.1)
    if process.wait():
        raise SystemExit("%s ended with status %d" % (command[0], process.returncode))
    return time.time() - begin, peak


def right_words(truth, text):
    found = collections.Counter(unicodedata.normalize("NFC", text).split())
    return sum((collections.Counter(truth) & found).values()) / len(truth)


def main():
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    parser.add_argument("--pages", type=int, default=20)
    parser.add_argument("--keep", help="folder for the scan and what both programs make of it")
    options = parser.parse_args()
    scratch = None if options.keep else tempfile.TemporaryDirectory()
    folder = pathlib.Path(options.keep or scratch.name).resolve()
    folder.mkdir(parents=True, exist_ok=True)

    rng, pictures, truth = random.Random(7), [], []
    for number in range(options.pages):
        page, words = draw_page(rng)
        picture = scan(rng, page)
        pictures.append(picture.rotate(90, expand=True) if number == 3 else picture)
        truth += words
    pictures[0].save(folder / "scan.pdf", save_all=True, append_images=pictures[1:], resolution=DPI, quality=80)

    ours = [str(ROOT / "build/dev/lumora_ocr"), "ocr", "scan.pdf", "-o", "ours", "-f", "txt"]
    theirs = ["ocrmypdf", "--deskew", "--rotate-pages", "-l", "vie", "--sidecar", "theirs.txt", "scan.pdf", "theirs.pdf"]
    for name, command, text in (("lumora_ocr", ours, "ours/scan.txt"), ("ocrmypdf", theirs, "theirs.txt")):
        times, peaks = [], []
        for number in range(3):
            shutil.rmtree(folder / "ours", ignore_errors=True)  # it would not read the pages again
            seconds, peak = run(command, folder, look_at_memory=number == 0)
            times.append(seconds)
            peaks.append(peak)
        print("%-10s %6.2f s  %6.1f pages/min  %5.0f MB  %.2f %% of the words right" % (
            name, min(times), 60 * options.pages / min(times), max(peaks) / 1e6, 100 * right_words(truth, open(folder / text).read())), flush=True)


if __name__ == "__main__":
    main()
