"""Teaches an exported reader letters that LETTERS has and it has not, and nothing else.

    python3 -m lines.extend START.pt PACKETS OUT.pt [--minutes N] [--digits N] [--signs N]

START.pt comes from lines.restore. Only the outputs of the new letters are trained, so all others read as before; that takes
minutes. What is alike, such as 2 and ₂, is then settled by --digits and --signs: how much less likely lowered figures and
the other new letters become. Raise them until numbers read as well as with the old file.
"""
import argparse
import glob
import random
import time

import cv2
import torch
from torch.nn import functional as F

from lines.alphabet import LETTERS
from lines.reader import Reader
from lines.train import batches, read, stack
from shared.training import keep_memory

NEW = dict(zip("±√∞≠→⊥∩∪πΔαβ≈∈λθ⇒₀₁₂₃₄₅₆₇₈₉", "+V∞=–LnUnAaB=Eλ0–0123456789"))  # each with what it looks like


def main():
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    parser.add_argument("start")
    parser.add_argument("packets")
    parser.add_argument("out")
    for name, value in (("minutes", 10.0), ("digits", 4.0), ("signs", 2.0)):
        parser.add_argument("--" + name, type=float, default=value)
    options = parser.parse_args()
    keep_memory()
    cv2.setNumThreads(1)
    state, rng = torch.load(options.start), random.Random(0)
    reader = Reader(state["design"])
    reader.load_state_dict(state["mean"])
    reader.settle()
    reader.eval()
    weights, bias = reader.weights().detach().clone(), reader.bias.detach().clone()
    first = len(weights) - len(NEW)
    for n in range(first, len(weights)):
        alike = LETTERS.find(NEW[LETTERS[n - 1]]) + 1
        known = 0 < alike < first
        weights[n], bias[n] = (weights[alike] * 0.6, bias[alike] - 4) if known else (weights[0] * 0.3, -4)
    own, level = weights[first:].clone().requires_grad_(), bias[first:].clone().requires_grad_()
    optimizer, begin, gone = torch.optim.Adam([own, level], 0.008), time.time(), 0.0
    while gone < 1:
        lines = read(rng.choice(glob.glob(options.packets + "/*.npz")), reader.height, rng)
        lines = [line for line in lines if (line[1] >= first).any() or rng.random() < 0.12]
        for batch in batches(lines, rng):
            gone = (time.time() - begin) / 60 / options.minutes
            optimizer.param_groups[0]["lr"] = 0.008 * max(0, 1 - gone) + 1e-4
            pictures, letters, lengths, places, wanted = stack(batch)
            with torch.no_grad(), torch.autocast("cpu", torch.bfloat16):
                seen = reader.along(reader.fold(reader.body(pictures)))[:, :, 0].transpose(1, 2)
            scores = F.linear(seen.float(), torch.cat([weights[:first], own]), torch.cat([bias[:first], level]))
            guide = F.cross_entropy(scores.flatten(0, 1), wanted.flatten(), ignore_index=-1)
            free = F.ctc_loss(scores.log_softmax(-1).transpose(0, 1), letters, places, lengths, zero_infinity=True)
            optimizer.zero_grad()
            (guide + free).backward()
            optimizer.step()
    with torch.no_grad():
        less = torch.tensor([options.digits if "₀" <= c <= "₉" else options.signs for c in LETTERS[first - 1 :]])
        reader.own[first:] = own - (reader.weights() - reader.own)[first:]
        reader.bias[first:] = level - less
    torch.save(dict(state, model=reader.state_dict(), mean=reader.state_dict()), options.out)


if __name__ == "__main__":
    main()
