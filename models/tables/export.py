"""Writes the trained network as ONNX, from the picture to the tokens of the structure.

    python3 -m tables.export MODEL.pt OUT.onnx

Input "x" [1, 3, 488, 488]: the normalised picture in the upper left corner, zeros elsewhere. Outputs for every step:
"fetch_name_0" [1, N, 8], the corners of the cell that the step opens, as parts of the input's side, and
"fetch_name_1" [1, N, 50], the scores of the tokens.
"""
import argparse

import onnx
import torch
from torch import nn
from torch.nn import functional

from tables.network import PLACES, SIDE, STEP, Network, read_weights

MAX_ROWS, MAX_COLUMNS, LONGEST_SPAN = 60, 20, 20
HEAD, HEAD_END, BODY, BODY_END, ROW, ROW_END, OPEN, CLOSE, CELL_END = range(1, 10)
WIDE, TALL, CELL, START, END = 8, 27, 48, 0, 49  # the token of a span of n is WIDE + n or TALL + n
ANGLES = torch.arange(-20, 21) * 0.00185  # radians, up to 2.1 degrees
HILL = torch.full((PLACES,), 2.5)  # the sum of the scores that training wants around a boundary
HILL[[0, -1]] = 1.25  # half of it lies outside the picture
BIN = 4  # pixels that are taken together when rows are followed through the picture


class Straighten(nn.Module):
    """Finds the skew at which lines of text and rules are sharpest, and turns the picture back."""

    def __init__(self):
        super().__init__()
        bins = SIDE // BIN
        middle = (torch.arange(bins) + 0.5) * BIN
        self.register_buffer("shift", ANGLES[:, None] * middle[None])
        self.register_buffer("y", torch.arange(SIDE, dtype=torch.float32))
        self.register_buffer("angles", ANGLES)

    def sharpness(self, grey, filled, width, sign=1.0):
        """How much the rows of the picture differ from each other, for every angle at which they may run."""
        step = functional.pad((grey[1:] - grey[:-1]) * filled[1:] * filled[:-1], (0, 0, 0, 1)).clamp(-2, 2)
        bins = step.reshape(SIDE, SIDE // BIN, BIN).sum(2).reshape(-1)
        shift = (self.shift - self.angles[:, None] * width / 2) * sign
        place = (self.y[None, :, None] + shift[:, None]).round().clamp(0, SIDE - 1).long()
        profile = bins[place * (SIDE // BIN) + torch.arange(SIDE // BIN)].sum(2)
        return (profile**2).sum(1) * (1 - 0.3 * self.angles.abs())

    def forward(self, x):
        """The straight picture, the angle, and the width and height of the part that is filled."""
        filled = (x.abs().sum(1, keepdim=True) > 0).float()
        width = (filled.amax((0, 1, 2)) * (self.y + 1)).max()
        height = (filled.amax((0, 1, 3)) * (self.y + 1)).max()
        grey = x.mean(1)[0]
        sharp = self.sharpness(grey, filled[0, 0], width) + self.sharpness(grey.t(), filled[0, 0].t(), height, -1.0)
        best = sharp[1:-1].argmax() + 1
        a, b, c = sharp[best - 1], sharp[best], sharp[best + 1]
        between = ((a - c) / (2 * (a - 2 * b + c)).clamp(max=-1e-6)).clamp(-0.5, 0.5)
        angle = self.angles[best] + between * (self.angles[1] - self.angles[0])
        zoom = 1 + angle.sin().abs()
        cx, cy = width / 2, height / 2
        cos, sin = angle.cos() * zoom, angle.sin() * zoom
        dx, dy = self.y[None, :] + 0.5 - cx, self.y[:, None] + 0.5 - cy
        grid = torch.stack([cx + cos * dx - sin * dy, cy + sin * dx + cos * dy], 2) / (SIDE / 2) - 1
        return functional.grid_sample(x, grid[None], "bilinear", "zeros", False), (cos, sin, cx, cy)


def peaks(logits, count, reach, threshold=0.3):
    """The `count` + 1 strongest boundaries in order, padded with the picture's end; how sure each is.

    A boundary is the highest place within `reach` on both sides. It counts by the sum of the scores around it, since
    in a wide gap the network spreads them over several places."""
    score = logits.sigmoid()
    near = functional.pad(score, (reach, reach))
    around = [near[:, k : k + PLACES] for k in range(2 * reach + 1)]
    peak = torch.ones_like(score, dtype=torch.bool)
    for k in range(reach):
        peak = peak & (score > around[k]) & (score >= around[-1 - k])
    total = sum(around[1:-1]) / HILL
    top = (total * peak).topk(count + 1, 1)
    place = torch.where(top.values > threshold, top.indices, torch.full_like(top.indices, PLACES)).sort(1)
    padded = functional.pad(score, (1, 2))  # the centre of gravity of three neighbours
    near = torch.stack([padded.gather(1, place.values + k) for k in range(3)], 2)
    offset = (near[..., 2] - near[..., 0]) / near.sum(2).clamp(min=1e-3)
    found = place.values < PLACES
    at = (place.values + 0.5 + offset) * STEP
    sure = functional.pad(total, (0, 1)).gather(1, place.values).clamp(max=1)
    return torch.where(found, at, torch.full_like(at, SIDE)), found, sure


def first_after(stop):
    """For every place on the last axis the next index behind it at which `stop` holds, or the length."""
    n = stop.shape[-1]
    index = torch.arange(n)
    later = (index[None, :] > index[:, None]) & stop[..., None, :]
    return torch.where(later, index.expand(later.shape), torch.full_like(index, n).expand(later.shape)).amin(-1)


def last_until(start):
    """For every place on the last axis the nearest index up to it at which `start` holds, or 0."""
    index = torch.arange(start.shape[-1])
    sooner = (index[None, :] <= index[:, None]) & start[..., None, :]
    return torch.where(sooner, index.expand(sooner.shape), torch.zeros_like(index).expand(sooner.shape)).amax(-1)


def join(merges, valid):
    """Turns the votes of neighbouring cells into rectangles that fill the grid without overlaps.

    Cells that go on from the left make runs in every row; a run goes on from the one above if both have the same
    extent. Gives for every place of the grid the first column of its run, the column behind it, the number of rows, and
    whether a cell begins there."""
    begins = (merges[0] < 0.5) | (torch.arange(MAX_COLUMNS) == 0) | ~valid
    start, end = last_until(begins), first_after(begins)
    total = functional.pad((merges[1] * valid).cumsum(1), (1, 0))
    mean = (total.gather(1, end) - total.gather(1, start)) / (end - start)
    same = (start[1:] == start[:-1]) & (end[1:] == end[:-1]) & (mean[1:] > 0.5) & valid[1:]
    fresh = functional.pad(~same, (0, 0, 1, 0), value=True).transpose(0, 1)
    row = torch.arange(MAX_ROWS)
    fresh = fresh | ((row - last_until(fresh)) % LONGEST_SPAN == 0)
    return start, end, (first_after(fresh) - row).transpose(0, 1), fresh.transpose(0, 1) & begins & valid


def spell(opens, wide, tall, row, head):
    """The tokens of all cells and rows, [MAX_ROWS, 3 + 5 * MAX_COLUMNS + 3], and which of them are needed."""
    single = (tall == 1) & (wide == 1)
    spans = opens & ~single
    same = lambda token: torch.full_like(wide, token)
    cells = torch.stack(
        [torch.where(single, same(CELL), same(OPEN)), WIDE + wide, TALL + tall, same(CLOSE), same(CELL_END)], 2
    )
    needed = torch.stack([opens, spans & (wide > 1), spans & (tall > 1), spans, spans], 2)

    before = lambda mark: functional.pad(mark, (1, 0))[:-1]
    after = lambda mark: functional.pad(mark, (0, 1))[1:]
    body = row & ~head
    around = lambda *values: torch.tensor(values)[None].expand(MAX_ROWS, 3)
    tokens = torch.cat([around(HEAD, BODY, ROW), cells.reshape(MAX_ROWS, -1), around(ROW_END, HEAD_END, BODY_END)], 1)
    first = torch.stack([head & ~before(head), body & ~before(body), row], 1)
    last = torch.stack([row, head & ~after(head), body & ~after(body)], 1)
    return tokens, torch.cat([first, needed.reshape(MAX_ROWS, -1), last], 1)


class Exported(nn.Module):
    def __init__(self, network):
        super().__init__()
        self.straighten, self.network = Straighten(), network

    def forward(self, x):
        x, (cos, sin, cx, cy) = self.straighten(x)
        rows, columns, maps = self.network.maps(x)
        ys, has_y, sure_y = peaks(rows, MAX_ROWS, 3)
        xs, has_x, sure_x = peaks(columns, MAX_COLUMNS, 5)
        row, column = has_y[0, 1:], has_x[0, 1:]  # there is a row before each boundary but the first
        valid = row[:, None] & column[None]
        merges = self.network.merger(*maps, ys, xs, valid[None, None].float())[0].sigmoid()
        start, end, tall, opens = join(merges, valid)
        head = (merges[2] * valid).sum(1) / valid.sum(1).clamp(min=1) > 0.5
        head = ((~head).long().cumsum(0) == 0) & row  # only rows at the top
        tokens, needed = spell(opens, end - start, tall, row, head)

        x0, x1 = xs[0, start], xs[0, end]
        y0, y1 = ys[0, :-1, None].expand(x0.shape), ys[0][torch.arange(MAX_ROWS)[:, None] + tall]
        corner = lambda a, b: [cx + cos * (a - cx) - sin * (b - cy), cy + sin * (a - cx) + cos * (b - cy)]
        boxes = torch.stack(corner(x0, y0) + corner(x1, y0) + corner(x1, y1) + corner(x0, y1), 2) / SIDE
        sure_row, sure_column = (torch.minimum(s[0, :-1], s[0, 1:]) for s in (sure_y, sure_x))
        sure = torch.minimum(sure_row[:, None], sure_column[None]).clamp(min=0.05)

        # Only the first of a cell's five tokens has a box and a score of its own.
        boxes = functional.pad(boxes[:, :, None], (0, 0, 0, 4)).reshape(MAX_ROWS, -1, 8)
        boxes = functional.pad(boxes, (0, 0, 3, 3)).reshape(-1, 8)
        sure = functional.pad(sure[..., None], (0, 4), value=1.0).reshape(MAX_ROWS, -1)
        sure = functional.pad(sure, (3, 3), value=1.0).reshape(-1)
        keep = functional.pad(needed.reshape(-1), (1, 1), value=True).nonzero()[:, 0]
        tokens = torch.cat([torch.tensor([START]), tokens.reshape(-1), torch.tensor([END])])[keep]
        boxes, sure = functional.pad(boxes, (0, 0, 1, 1))[keep], functional.pad(sure, (1, 1), value=1.0)[keep]
        return boxes[None], ((tokens[:, None] == torch.arange(50)[None]).float() * sure[:, None])[None]


def load(name):
    network = Network()
    network.load_state_dict(read_weights(name))
    return Exported(network).eval()


if __name__ == "__main__":
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    parser.add_argument("model")
    parser.add_argument("out")
    options = parser.parse_args()
    # PRESERVE and no folding keep all weights under their names, so that training can go on from the ONNX file.
    torch.onnx.export(
        load(options.model),
        torch.rand(1, 3, SIDE, SIDE),
        options.out,
        opset_version=16,
        input_names=["x"],
        training=torch.onnx.TrainingMode.PRESERVE,
        do_constant_folding=False,
        output_names=["fetch_name_0", "fetch_name_1"],
        dynamic_axes={"fetch_name_0": {1: "steps"}, "fetch_name_1": {1: "steps"}},
    )
    onnx.checker.check_model(options.out)
