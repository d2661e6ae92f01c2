"""Trains the network on the pictures that strokes.draw made.

    python3 -m strokes.train FOLDER... MODEL.pt [--minutes 50] [--workers 2]
"""
import cv2
import numpy as np
import torch
from torch.nn import functional as F

from shared.training import Task, run
from strokes.network import Network


def load(samples):
    """Ink and how much of it is print, each [samples, 1, side, side] from 0 to 1."""
    pictures = np.stack([cv2.imread(s["file"], cv2.IMREAD_GRAYSCALE) for s in samples])
    pictures = torch.from_numpy(pictures).float().div(255)[:, None]
    grey, share = pictures.chunk(2, 2)
    return 1 - grey, share


def losses(network, samples, rng):
    ink, share = load(samples)
    scores = network(ink.contiguous(memory_format=torch.channels_last))
    # Where print and strokes meet most is to be learnt; blank paper says nothing.
    weight = (ink - 0.15).clamp(0) * (1 + 2 * F.max_pool2d(ink * (1 - share), 9, 1, 4))
    wrong = F.binary_cross_entropy_with_logits(scores, share, reduction="none")
    return {"share": (wrong * weight).sum() / weight.sum()}


def read_weights(name):
    return torch.load(name, map_location="cpu")


if __name__ == "__main__":
    run(Task(Network, read_weights, losses, 2.0), __doc__.split("\n")[0], minutes=50, batch=8)
