"""Writes the trained network as ONNX, or measures it on drawn pictures.

    python3 -m strokes.export MODEL.pt OUT.onnx
    python3 -m strokes.export MODEL.pt FOLDER

Input "image": 1 x 1 x height x width, grey levels 0 to 255 on white paper, small letters 16 pixels high; both sides are
multiples of 16. Output "print": of the same shape, the chance from 0 to 1 that a pixel's ink is print.
"""
import os
import sys

import torch

from shared.training import read_index
from strokes.network import Network
from strokes.train import load


class Exported(torch.nn.Module):
    def __init__(self, network):
        super().__init__()
        self.network = network

    def forward(self, image):
        return self.network(1 - image / 255).sigmoid()


@torch.no_grad()
def measure(network, folder):
    """How much of the print is lost, and how much of the strokes is left."""
    lost = left = printed = strokes = 0
    for sample in read_index(folder):
        ink, share = load([sample])
        found, dark = network(ink).sigmoid() > 0.5, ink > 0.4
        is_print, is_stroke = dark & (share > 0.6), dark & (share < 0.2)
        printed, strokes = printed + is_print.sum(), strokes + is_stroke.sum()
        lost, left = lost + (is_print & ~found).sum(), left + (is_stroke & found).sum()
    print("%.2f %% of the print lost, %.2f %% of the strokes left" % (100 * lost / printed, 100 * left / strokes))


def main():
    torch.set_num_threads(1)
    network = Network()
    network.load_state_dict(torch.load(sys.argv[1], map_location="cpu"))
    network.eval()
    if os.path.isdir(sys.argv[2]):
        return measure(network, sys.argv[2])
    torch.onnx.export(
        Exported(network),
        torch.full((1, 1, 256, 320), 255.0),
        sys.argv[2],
        opset_version=13,
        input_names=["image"],
        output_names=["print"],
        dynamic_axes={"image": {2: "height", 3: "width"}, "print": {2: "height", 3: "width"}},
    )


if __name__ == "__main__":
    main()
