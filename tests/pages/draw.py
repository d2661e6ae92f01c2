#!/usr/bin/python3
"""Draws drawn/*.html as scans, 200 dpi, each aged a little in its own way.

    ./draw.py FOLDER [NAME...]      # Debian: weasyprint, poppler-utils, python3-opencv, fonts-liberation
"""
import random
import subprocess
import sys
from pathlib import Path

import cv2
import numpy as np
from weasyprint import HTML

here = Path(__file__).parent / "drawn"
out = Path(sys.argv[1])
out.mkdir(parents=True, exist_ok=True)
for name in sys.argv[2:] or sorted(page.stem for page in here.glob("*.html")):
    pdf = HTML(here / f"{name}.html").write_pdf()
    run = subprocess.run(["pdftoppm", "-r", "200", "-gray", "-"], input=pdf, stdout=subprocess.PIPE, check=True)
    image = cv2.imdecode(np.frombuffer(run.stdout, np.uint8), cv2.IMREAD_GRAYSCALE)
    height, width = image.shape
    if len(run.stdout) > 2 * height * width:
        print(f"{name}: more than one page, the first is taken")
    rng = random.Random(name)
    noise = np.random.default_rng(rng.getrandbits(32))
    turn = cv2.getRotationMatrix2D((width / 2, height / 2), rng.uniform(-0.6, 0.6), 1)
    image = cv2.warpAffine(image, turn, (width, height), flags=cv2.INTER_CUBIC, borderValue=255)
    image = cv2.GaussianBlur(image, (0, 0), rng.uniform(0.4, 0.8)).astype(np.float32)
    image = rng.uniform(10, 50) + image * rng.uniform(0.75, 0.82) + noise.normal(0, 4, image.shape)
    cv2.imwrite(str(out / f"{name}.png"), image.clip(0, 255).astype(np.uint8))
