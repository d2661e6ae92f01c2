"""Writes the running mean of the weights as an ONNX model.

    python3 -m lines.export CHECKPOINT MODEL.onnx

Input "image": lines x 1 x 48 x width, grey levels 0 to 255, padded
with 255. Output "chances": lines x width / 4 x classes. The letters of the classes from 1 on stand in the model's own
property "letters"; class 0 is the blank.
"""
import sys

import onnx
import torch

from lines.alphabet import LETTERS
from lines.reader import Reader


class Exported(torch.nn.Module):
    def __init__(self, reader):
        super().__init__()
        self.reader = reader

    def forward(self, image):
        return self.reader(1 - image / 255).softmax(-1)


def main():
    state = torch.load(sys.argv[1], map_location="cpu")
    reader = Reader(state["design"])
    reader.load_state_dict(state["mean"])
    torch.onnx.export(
        Exported(reader.eval()),
        torch.full((2, 1, reader.height, 160), 255.0),
        sys.argv[2],
        opset_version=13,
        input_names=["image"],
        output_names=["chances"],
        dynamic_axes={"image": {0: "lines", 3: "width"}, "chances": {0: "lines", 1: "places"}},
    )
    model = onnx.load(sys.argv[2])
    onnx.helper.set_model_props(model, {"letters": LETTERS})
    onnx.save(model, sys.argv[2])


if __name__ == "__main__":
    main()
