"""The network that tells print from the strokes across it: a narrow U over four sizes of the picture."""
import torch
from torch import nn
from torch.nn import functional as F

WIDTHS = 16, 24, 48, 64
STEP = 16  # the sides of a picture are multiples of it


def layer(inputs, outputs, stride=1, reach=1):
    return nn.Sequential(
        nn.Conv2d(inputs, outputs, 3, stride, reach, reach, bias=False), nn.BatchNorm2d(outputs), nn.ReLU(True)
    )


class Network(nn.Module):
    """Takes ink, 0 for paper and 1 for black; gives for each pixel the score that its ink is print."""

    def __init__(self):
        super().__init__()
        first, *others = WIDTHS
        self.start = nn.Sequential(layer(4, first), layer(first, first))
        self.down = nn.ModuleList(
            nn.Sequential(layer(a, b, 2), layer(b, b), *([layer(b, b, 1, 2), layer(b, b, 1, 4)] if b == WIDTHS[-1] else []))
            for a, b in zip(WIDTHS, others)
        )
        self.up = nn.ModuleList(layer(a + b, a) for a, b in zip(WIDTHS, others))
        self.end = nn.Conv2d(first, 4, 3, 1, 1)

    def forward(self, x):
        levels = [self.start(F.pixel_unshuffle(x, 2))]
        for down in self.down:
            levels.append(down(levels[-1]))
        x = levels.pop()
        for up, level in zip(reversed(self.up), reversed(levels)):
            x = up(torch.cat([level, F.interpolate(x, scale_factor=2, mode="nearest")], 1))
        return F.pixel_shuffle(self.end(x), 2)
