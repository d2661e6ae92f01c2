"""The network that reads a line: strided convolutions down to one row, then convolutions along the line."""
import torch
from torch import nn
from torch.nn import functional as F

from lines.alphabet import LETTERS, SIGNS, traits

STEP = 4  # pixels for each place along the line
REACH = 1, 1, 1, 4, 8, 16, 32  # of the blocks along the line: what letters the ink leaves open, their neighbours tell


class Layer(nn.Sequential):
    """A convolution whose outputs are normed and cut off at 0. Once `settled`, the norms no longer follow the batches: they are
    worked into the convolution's weights, which makes a step of the training a third shorter."""

    settled = False

    def __init__(self, inputs, outputs, kernel, stride=1, reach=1, flat=False):
        kernel = kernel if isinstance(kernel, tuple) else (kernel, kernel)
        margin = 0 if flat else kernel[0] // 2, kernel[1] // 2 * reach
        super().__init__(
            nn.Conv2d(inputs, outputs, kernel, stride, margin, (1, reach), bias=False),
            nn.BatchNorm2d(outputs),
            nn.ReLU(True),
        )

    def forward(self, x):
        if not self.settled:
            return super().forward(x)
        layer, norm, _ = self
        scale = norm.weight * torch.rsqrt(norm.running_var + norm.eps)
        weight, bias = layer.weight * scale[:, None, None, None], norm.bias - norm.running_mean * scale
        return F.relu(F.conv2d(x, weight, bias, layer.stride, layer.padding, layer.dilation), True)


class Residual(nn.Module):
    def __init__(self, channels, kernel, reach=1):
        super().__init__()
        self.path = Layer(channels, channels, kernel, 1, reach)

    def forward(self, x):
        return x + self.path(x)


class Reader(nn.Module):
    """Takes pictures of lines, 0 for paper and 1 for ink; gives the scores of all classes for each place.

    `design` is the height of the pictures, then the blocks at a quarter and an eighth of it and along the line, and their width.
    """

    def __init__(self, design="48,2,3,7,256", signs=True, dirt=True):
        super().__init__()
        self.design = design
        self.height, quarter, eighth, along, wide = map(int, design.split(","))
        self.body = nn.Sequential(
            Layer(1, 32, 5, 2),
            Layer(32, 64, 3, 2),
            *(Residual(64, 3) for _ in range(quarter)),
            Layer(64, 128, 3, (2, 1)),
            *(Residual(128, 3) for _ in range(eighth))
        )
        self.fold = Layer(128, wide, (self.height // 8, 3), flat=True)
        self.along = nn.Sequential(*(Residual(wide, (1, 3), reach) for reach in REACH[:along]))
        # Letters that share a base, a shape or a tone share its weights, so that rare ones learn from common ones.
        self.own = nn.Parameter(torch.zeros(len(LETTERS) + 1, wide))
        self.bias = nn.Parameter(torch.zeros(len(LETTERS) + 1))
        rows = torch.tensor(traits())
        for n, name in enumerate(("base", "shape", "tone")):
            self.register_buffer(name + "s", rows[:, n], persistent=False)
            self.register_parameter(name, nn.Parameter(torch.randn(int(rows[:, n].max()) + 1, wide) * 0.04))
        # Tells signs, raised and lowered figures from what looks alike; see lines.extend.
        self.signs = signs and nn.Sequential(
            nn.Conv2d(2 * wide, 96, (1, 3), padding=(0, 1)),
            nn.ReLU(),
            nn.Conv2d(96, 96, (1, 3), padding=(0, 1)),
            nn.ReLU(),
            nn.Conv2d(96, len(LETTERS) - SIGNS, 1),
        )
        # Tells the ink that is no text; see lines.forget.
        self.dirt = dirt and nn.Sequential(
            nn.Conv2d(2 * wide, 64, (1, 3), padding=(0, 1)),
            nn.ReLU(),
            nn.Conv2d(64, 64, (1, 5), padding=(0, 8), dilation=(1, 4)),
            nn.ReLU(),
            nn.Conv2d(64, 1, 1),
        )
        for layers in filter(None, (self.signs, self.dirt)):
            nn.init.zeros_(layers[-1].weight)
            nn.init.zeros_(layers[-1].bias)
        if dirt:
            nn.init.constant_(self.dirt[-1].bias, -9)  # nothing is, until that is learned

    def settle(self):
        for layer in self.modules():
            if isinstance(layer, Layer):
                layer.settled = True

    def weights(self):
        return self.own + self.base[self.bases] + self.shape[self.shapes] + self.tone[self.tones]

    def forward(self, x):
        return self.tell(self.fold(self.body(x)))

    def tell(self, shapes):
        """The scores from what is seen at each place alone."""
        x = self.along(shapes)
        scores = F.linear(x[:, :, 0].transpose(1, 2), self.weights(), self.bias)  # lines, places, classes
        seen = torch.cat([shapes, x], 1)
        blank, letters, signs = scores.split([1, SIGNS, len(LETTERS) - SIGNS], 2)
        if self.dirt:
            blank = blank + F.softplus(self.dirt(seen)[:, :, 0].transpose(1, 2))
        if self.signs:
            signs = signs + self.signs(seen)[:, :, 0].transpose(1, 2)
        return torch.cat([blank, letters, signs], 2)
