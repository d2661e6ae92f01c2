"""Writes the trained detector as ONNX, with the boxes' scaling and the suppression of doubles inside.

    python3 -m layout.export MODEL.pt OUT.onnx [--shift "table=0.3 seal=-0.1"]

Inputs: "image" [1, 3, 480, 480], normalised RGB planes of the page stretched to the square, and
"scale_factor" [1, 2], 480 / page height and 480 / page width. Output: "fetch_name_0" [N, 6], at most 100 rows of
class, score, x0, y0, x1, y1 in page pixels, highest score first. --shift moves the score of a class on the
logit scale, so that one threshold suits all classes.
"""
import argparse

import onnx
import torch
from torch import nn
from torchvision.ops import nms

from layout.detector import Detector, boxes_from, places
from shared.drawing import CLASSES, SIDE

LOWEST_SCORE, OVERLAP, ROWS = 0.05, 0.5, 100


class Suppress(torch.autograd.Function):
    """Class-wise non-maximum suppression; rows of [0, class, place]."""

    @staticmethod
    def symbolic(g, boxes, scores):
        constant = lambda v, kind: g.op("Constant", value_t=torch.tensor([v], dtype=kind))
        return g.op(
            "NonMaxSuppression",
            boxes,
            scores,
            constant(ROWS, torch.int64),
            constant(OVERLAP, torch.float32),
            constant(LOWEST_SCORE, torch.float32),
        )

    @staticmethod
    def forward(ctx, boxes, scores):
        picked = []
        for c in range(scores.shape[1]):
            index = (scores[0, c] > LOWEST_SCORE).nonzero().flatten()
            index = index[nms(boxes[0, index], scores[0, c, index], OVERLAP)][:ROWS]
            picked.append(torch.stack([torch.zeros_like(index), torch.full_like(index, c), index], 1))
        return torch.cat(picked)


class Exported(nn.Module):
    def __init__(self, model, shift):
        super().__init__()
        self.model = model
        self.register_buffer("shift", shift)
        self.register_buffer("centres", places())

    def forward(self, image, scale_factor):
        classes, lengths = self.model(image)
        scores = (classes + self.shift).sigmoid()
        boxes = boxes_from(lengths, self.centres).clamp(0, SIDE)
        picked = Suppress.apply(boxes, scores.transpose(1, 2))
        label, place = picked[:, 1], picked[:, 2]
        score = scores[0].flatten()[place * len(CLASSES) + label]
        scale = torch.cat([scale_factor[:, 1:], scale_factor[:, :1]] * 2, 1)
        rows = torch.cat([label[:, None].float(), score[:, None], boxes[0][place] / scale], 1)
        return rows[score.sort(descending=True)[1][:ROWS]]


def load(name, shift=""):
    values = torch.zeros(len(CLASSES))
    for pair in shift.split():
        label, value = pair.split("=")
        values[CLASSES.index(label)] = float(value)
    model = Detector()
    model.load_state_dict(torch.load(name))
    return Exported(model, values).eval()


if __name__ == "__main__":
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    parser.add_argument("model")
    parser.add_argument("out")
    parser.add_argument("--shift", default="")
    options = parser.parse_args()
    example = torch.rand(1, 3, SIDE, SIDE) * 4 - 2, torch.tensor([[0.24, 0.48]])
    torch.onnx.export(
        load(options.model, options.shift),
        example,
        options.out,
        opset_version=12,
        input_names=["image", "scale_factor"],
        output_names=["fetch_name_0"],
        dynamic_axes={"fetch_name_0": {0: "rows"}},
    )
    onnx.checker.check_model(options.out)
