"""Turns an exported reader back into a checkpoint that training can go on from.

    python3 -m lines.restore MODEL.onnx PACKETS OUT.pt

Letters that LETTERS has and the model has not begin as a much less likely blank.
"""
import glob
import sys

import onnx
import torch

from lines.alphabet import LETTERS
from lines.reader import Reader
from lines.train import read, stack
from shared.restoring import refill


@torch.no_grad()
def restore(file, packets):
    exported = onnx.load(file)
    convolutions = sum(node.op_type == "Conv" for node in exported.graph.node)
    least = sum(isinstance(m, torch.nn.Conv2d) for m in Reader(signs=False, dirt=False).modules())
    reader = Reader(signs=convolutions >= least + 3, dirt=convolutions >= least + 6)
    lines = read(sorted(glob.glob(packets + "/*.npz"))[0], reader.height)
    lines = sorted(lines, key=lambda line: line[0].shape[1])[128:384]  # of like width, so that few places are empty
    values = refill(reader, exported.graph, stack(lines)[0])
    letters = next(p.value for p in exported.metadata_props if p.key == "letters")
    product = next(node for node in exported.graph.node if node.op_type == "MatMul")
    weights, bias = values[product.input[1]].T, values["reader.bias"]
    for shared in (reader.base, reader.shape, reader.tone):  # what letters share lies in their own weights
        shared.zero_()
    reader.own[:], reader.bias[:] = weights[0], bias[0] - 7
    for n, letter in enumerate(" " + letters):
        place = LETTERS.index(letter) + 1 if n else 0
        reader.own[place], reader.bias[place] = weights[n], bias[n]
    whole = Reader()
    whole.load_state_dict(reader.state_dict(), strict=False)
    return whole


if __name__ == "__main__":
    reader = restore(*sys.argv[1:3])
    torch.save(
        dict(design=reader.design, model=reader.state_dict(), mean=reader.state_dict(), step=10**4), sys.argv[3]
    )
