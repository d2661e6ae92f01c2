"""The table network: finds the boundaries of rows and columns, then which neighbouring cells belong together.

A small convolutional trunk looks at the straightened picture. One branch keeps the vertical resolution and squeezes
the picture from the sides until one value per 2 pixels of height is left: how likely a boundary between rows lies
there. The other does the same for columns. The boundaries make a grid; for each of its cells the features inside and
along its left and upper side tell whether it goes on from the cell on its left or from the one above it.
"""
import onnx
import torch
from onnx import numpy_helper
from torch import nn
from torch.nn import functional

from shared.network import Block, conv

SIDE, STEP = 488, 2  # pixels of the picture, pixels per place on an axis
PLACES = SIDE // STEP


class Along(nn.Module):
    """A residual block over one axis, with gaps between the places it looks at."""

    def __init__(self, width, gap):
        super().__init__()
        self.body = nn.Sequential(
            nn.Conv1d(width, width, 3, padding=gap, dilation=gap, bias=False),
            nn.BatchNorm1d(width),
            nn.ReLU(inplace=True),
            nn.Conv1d(width, width, 1),
        )

    def forward(self, x):
        return functional.relu(x + self.body(x))


class Axis(nn.Module):
    """Scores of boundaries along the height, or along the width when `turned`."""

    STRIP = 11  # places of the squeezed side that are averaged

    def __init__(self, fine, coarse, turned, width=40, inner=128):
        super().__init__()
        self.turned = turned
        way = lambda a, b: (b, a) if turned else (a, b)
        self.fine, self.coarse = conv(fine, width, way(3, 3), way(1, 2)), conv(coarse, width, 1)
        self.mix = conv(width, width, way(3, 5))
        self.double, self.strip, self.all = way(2.0, 1.0), way(1, self.STRIP), way(1, 61)
        self.squeeze = nn.Sequential(
            nn.Conv1d(width * 7, inner, 1, bias=False), nn.BatchNorm1d(inner), nn.ReLU(inplace=True)
        )
        self.along = nn.Sequential(*[Along(inner, gap) for gap in (1, 2, 4, 8, 16, 1)])
        self.scores = nn.Conv1d(inner, 2, 1)
        nn.init.constant_(self.scores.bias, -2.5)

    def forward(self, fine, coarse):
        """Logits [B, 244] and the map they were read from, [B, width, 122, 61] or turned [B, width, 61, 122]."""
        x = self.fine(fine) + functional.interpolate(self.coarse(coarse), scale_factor=self.double, mode="nearest")
        x = self.mix(x)
        flat = torch.cat(
            [functional.avg_pool2d(x, self.strip, ceil_mode=True), functional.max_pool2d(x, self.all)],
            2 if self.turned else 3,
        )
        flat = flat.transpose(2, 3) if self.turned else flat
        flat = flat.permute(0, 1, 3, 2).reshape(x.shape[0], -1, 122)
        return self.scores(self.along(self.squeeze(flat))).transpose(1, 2).reshape(x.shape[0], -1), x


def shares(edges, places, inset=0.0):
    """How much of each of `places` equal pieces of the axis belongs to each span between two edges.

    edges [B, N + 1] in pixels; gives [B, N, places], every row with the sum 1."""
    size = SIDE / places
    start = torch.arange(places, device=edges.device, dtype=edges.dtype) * size
    low, high = edges[:, :-1, None] + inset, edges[:, 1:, None] - inset
    part = (torch.minimum(high, start + size) - torch.maximum(low, start)).clamp(min=0)
    return part / part.sum(-1, keepdim=True).clamp(min=1e-3)


class Merger(nn.Module):
    """For every cell of the grid: the logits of going on from the left, of going on from above, and of being in the head."""

    def __init__(self, coarse, fine, width=80):
        super().__init__()
        self.inside, self.left, self.up = (
            nn.Linear(coarse, width),
            nn.Linear(2 * fine, width),
            nn.Linear(2 * fine, width),
        )
        self.mix = nn.ModuleList([conv(width, width, k) for k in (3, (1, 7), 3, (7, 1), 3)])
        self.out = nn.Conv2d(width, 3, 1)

    def forward(self, coarse, rows_map, columns_map, ys, xs, valid):
        """Maps of the trunk and both axes; boundaries ys [B, R + 1] and xs [B, C + 1]; valid [B, 1, R, C]."""

        def lines(edges, *reaches):  # thin strips along the first side of every span, [B, reaches * N, 122]
            size = SIDE / 122
            start = torch.arange(122, device=edges.device, dtype=edges.dtype) * size
            edge = edges[:, :-1, None]
            parts = torch.cat(
                [
                    (torch.minimum(edge + r, start + size) - torch.maximum(edge - r, start)).clamp(min=0)
                    for r in reaches
                ],
                1,
            )
            return parts / parts.sum(-1, keepdim=True).clamp(min=1e-3)

        def pool(x, vertical, horizontal):  # [B, K, H, W], [B, R, H], [B, C, W] to [B, R, C, K]
            b, k, h, w = x.shape
            x = torch.bmm(vertical, x.permute(0, 2, 3, 1).reshape(b, h, w * k)).reshape(b, -1, w, k)
            return torch.matmul(horizontal[:, None], x)

        x = self.inside(pool(coarse, shares(ys, 61, 1.0), shares(xs, 61, 1.0)))
        tall, wide = shares(ys, 61, 2.0), shares(xs, 61, 2.0)
        x = x + self.left(torch.cat(pool(columns_map, tall, lines(xs, 2.0, 6.0)).chunk(2, 2), 3))
        x = x + self.up(torch.cat(pool(rows_map, lines(ys, 2.0, 5.0), wide).chunk(2, 1), 3))
        x = functional.relu(x).permute(0, 3, 1, 2) * valid
        for one in self.mix:
            x = (x + one(x)) * valid
        return self.out(x)


class Network(nn.Module):
    def __init__(self, width=96):
        super().__init__()
        self.stem = nn.Sequential(conv(3, 32, 7, 4), conv(32, 48))
        self.middle = nn.Sequential(conv(48, 80, 3, 2), Block(80), Block(80))
        self.low = nn.Sequential(conv(80, 128, 3, 2), Block(128), Block(128), Block(128))
        self.lowest = nn.Sequential(conv(128, 160, 3, 2), Block(160), Block(160))
        self.sides = nn.ModuleList([conv(80, width, 1), conv(128, width, 1), conv(160, width, 1)])
        self.merge_low, self.merge_middle = conv(width, width), conv(width, width)
        self.rows, self.columns = Axis(48, width, False), Axis(48, width, True)
        self.merger = Merger(width, 40)

    def maps(self, x):
        """Row logits, column logits and the maps that `merger` needs."""
        twice = lambda x, size: functional.interpolate(x, scale_factor=2.0, mode="nearest")[:, :, :size, :size]
        fine = self.stem(x)
        middle = self.middle(fine)
        low = self.low(middle)
        y = self.merge_low(twice(self.sides[2](self.lowest(low)), 31) + self.sides[1](low))
        coarse = self.merge_middle(twice(y, 61) + self.sides[0](middle))
        rows, rows_map = self.rows(fine, coarse)
        columns, columns_map = self.columns(fine, coarse)
        return rows, columns, (coarse, rows_map, columns_map)


def read_weights(name):
    """The weights in a file that training wrote, or in an exported model."""
    if not name.endswith(".onnx"):
        return torch.load(name)
    values = {i.name: torch.from_numpy(numpy_helper.to_array(i).copy()) for i in onnx.load(name).graph.initializer}
    return {key: values.get("network." + key, old) for key, old in Network().state_dict().items()}
