"""Turns an exported model back into weights that training can go on from.

    python3 -m layout.restore MODEL.onnx PAGES OUT.pt
"""
import sys

import cv2
import numpy as np
import onnx
import torch

from layout.detector import Detector
from shared.drawing import CLASSES
from shared.restoring import refill
from shared.training import MEAN, STD, read_index

if __name__ == "__main__":
    file, pages, out = sys.argv[1:]
    images = np.stack(
        [(cv2.imread(page["file"])[..., ::-1] / np.float32(255) - MEAN) / STD for page in read_index(pages)[:64]]
    )
    detector = Detector()
    values = refill(detector, onnx.load(file).graph, torch.from_numpy(images).permute(0, 3, 1, 2))
    torch.save(detector.state_dict(), out)
    print(
        'exported with --shift "%s"' % " ".join("%s=%.2f" % pair for pair in zip(CLASSES, values["shift"]) if pair[1])
    )
