"""Turns print-finder.onnx back into weights that training can go on from.

    python3 -m strokes.restore MODEL.onnx FOLDER OUT.pt

FOLDER: pictures by strokes.draw, to set up the normalisation with.
"""
import sys

import onnx
import torch

from shared.restoring import refill
from shared.training import read_index
from strokes.network import Network
from strokes.train import load


def main():
    file, folder, out = sys.argv[1:]
    network = Network()
    refill(network, onnx.load(file).graph, load(read_index(folder)[:96])[0])
    torch.save(network.state_dict(), out)


if __name__ == "__main__":
    main()
