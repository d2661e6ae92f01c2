"""The layout detector: a small one-stage network over 480 x 480 page images.

A residual backbone feeds a top-down neck that ends at one map of 60 x 60 cells. Text lines are wide and
thin, so every cell predicts for an upper and a lower half: 120 x 60 places, each with the class scores and
the distances from its centre to the four sides of the box.
"""
import torch
from torch import nn

from shared.drawing import CLASSES, SIDE
from shared.network import Block, conv

ROWS, COLUMNS = 120, 60
# A distance is the expectation over these lengths in pixels, fine near the centre and coarse far from it.
LENGTHS = torch.tensor([0.0, 1, 2, 3, 4, 5.5, 7.5, 10, 14, 20, 28, 40, 56, 80, 112, 160, 224, 320, 480])


def places():
    """The centres of all places, [7200, 2] as x, y."""
    y, x = torch.meshgrid(
        (torch.arange(ROWS) + 0.5) * SIDE / ROWS, (torch.arange(COLUMNS) + 0.5) * SIDE / COLUMNS, indexing="ij"
    )
    return torch.stack([x.flatten(), y.flatten()], 1)


def stage(inputs, outputs, blocks):
    return nn.Sequential(conv(inputs, outputs, 3, 2), *[Block(outputs) for _ in range(blocks)])


class Detector(nn.Module):
    def __init__(self, width=80):
        super().__init__()
        self.stem = nn.Sequential(conv(3, 16, 3, 2), stage(16, 32, 1))
        self.stages = nn.ModuleList([stage(32, 64, 2), stage(64, 128, 4), stage(128, 192, 3)])
        self.sides = nn.ModuleList([conv(64, width, 1), conv(128, width, 1), conv(192, width, 1)])
        self.merges = nn.ModuleList([conv(width, width), conv(width, width)])
        self.class_tower, self.box_tower = conv(width, width), conv(width, width)
        self.classes = nn.Conv2d(width, 2 * len(CLASSES), 1)
        self.lengths = nn.Conv2d(width, 2 * 4 * len(LENGTHS), 1)
        nn.init.normal_(self.classes.weight, std=0.01)
        nn.init.constant_(self.classes.bias, -5.0)

    @staticmethod
    def spread(x):
        """[B, 2 K, 60, 60] as [B, 7200, K]: the two halves of a cell become two rows."""
        b, k = x.shape[0], x.shape[1] // 2
        return x.reshape(b, 2, k, COLUMNS, COLUMNS).permute(0, 3, 1, 4, 2).reshape(b, ROWS * COLUMNS, k)

    def forward(self, x):
        """Class logits [B, 7200, 23] and length logits [B, 7200, 4, 19]."""
        x, maps = self.stem(x), []
        for one in self.stages:
            x = one(x)
            maps.append(x)
        x = self.sides[2](maps[2])
        for level in (1, 0):
            x = nn.functional.interpolate(x, scale_factor=2.0, mode="nearest")
            x = self.merges[level](x + self.sides[level](maps[level]))
        lengths = self.spread(self.lengths(self.box_tower(x)))
        lengths = lengths.reshape(lengths.shape[0], ROWS * COLUMNS, 4, len(LENGTHS))
        return self.spread(self.classes(self.class_tower(x))), lengths


def boxes_from(lengths, centres):
    """Boxes [..., 4] in input pixels from length logits [..., 4, 19] at the given centres."""
    sides = (lengths.softmax(-1) * LENGTHS).sum(-1)
    return torch.cat([centres - sides[..., :2], centres + sides[..., 2:]], -1)
