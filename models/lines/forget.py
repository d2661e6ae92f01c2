"""Teaches a reader to answer nothing to dirt, pen strokes, seals and pictures, and leaves alone how it reads text.

    python3 -m lines.forget MODEL.onnx START.pt PACKETS OUT.pt [--steps N] [--count N] [--sure P]

START.pt is what lines.restore makes of MODEL.onnx, PACKETS come from lines.sheets and lines.draw. Only the layers that tell dirt
are trained, on what the others give for each line, which is kept. Letters vanish where these layers are surer than --sure:
raise it until text reads as well as with the old file. One packet in ten is kept to measure on.
"""
import glob
import math
import os
import random
import tempfile

import torch
from torch.nn import functional as F

from lines.extend import begin_with, watched
from lines.reader import STEP
from lines.train import batches, read, stack
from shared.runtime import Runtime

NEAR, FAR = 3, 8  # places around a letter: what is nearer is text, ink that is further away is dirt
STEEP = 6  # how fast letters vanish beyond the limit


def wanted_dirt(pictures, wanted):
    """For each place whether its ink is dirt: 1 or 0, and -1 where there is none or it may be either."""
    inked = F.max_pool1d((pictures[:, 0] > 0.35).any(1).float()[:, None], 3 * STEP, STEP, STEP)[:, 0]
    letters = (wanted != 0).float()[:, None]
    near, far = (F.max_pool1d(letters, 2 * reach + 1, 1, reach)[:, 0] for reach in (NEAR, FAR))
    return torch.where(near > 0, 0.0, torch.where((far == 0) & (inked[:, : wanted.shape[1]] > 0), 1.0, -1.0))


def see(model, packets):
    """For each batch of lines what the trained layers are given, as half floats, and which places are dirt."""
    with tempfile.TemporaryDirectory() as folder:
        file, names = watched(model, folder)
        runtime, seen, rng = Runtime(file, ["image"], names), [], random.Random(1)
    for packet in packets:
        for batch in batches(read(packet, 48, rng), rng):
            pictures, _, _, _, wanted = stack(batch)
            found = [torch.from_numpy(f.copy()).half() for f in runtime((255 * (1 - pictures)).contiguous().numpy())]
            seen.append((torch.cat(found, 1), wanted_dirt(pictures, wanted)))
    return seen


def measure(dirt, seen):
    """How many places of dirt and how many of text pass for dirt at some limits."""
    with torch.no_grad():
        parts = [(dirt(found.float())[:, 0, 0], wanted) for found, wanted in seen]
    scores, wanted = (torch.cat([part[k].flatten() for part in parts]) for k in (0, 1))
    for sure in (0.5, 0.8, 0.9, 0.95, 0.98):
        over = scores > math.log(sure / (1 - sure))
        print("surer than %.2f: %.1f %% of the dirt, %.3f %% of the text" % (
            sure, 100 * over[wanted == 1].float().mean(), 100 * over[wanted == 0].float().mean()), flush=True)


def main():
    options, state, reader = begin_with(__doc__, steps=1500, sure=0.8, rate=0.002, count=60)
    torch.set_num_threads(1)
    rng = random.Random(0)
    packets = sorted(glob.glob(options.packets + "/*.npz"))
    rng.shuffle(packets)
    tenth = min(options.count, len(packets)) // 10 or 1
    unseen, seen = see(options.model, packets[:tenth]), see(options.model, packets[tenth : options.count])
    print("%d batches seen" % len(seen), flush=True)

    dirt, losses = reader.dirt, []
    for layer in dirt[::2]:
        layer.reset_parameters()
    means = [p.detach().clone() for p in dirt.parameters()]
    optimizer = torch.optim.AdamW(dirt.parameters(), weight_decay=0.01)
    for step in range(1, options.steps + 1):
        found, wanted = rng.choice(seen)
        optimizer.param_groups[0]["lr"] = options.rate * (1 - step / options.steps) * min(1, step / 60)
        known = wanted >= 0
        loss = F.binary_cross_entropy_with_logits(dirt(found.float())[:, 0, 0][known], wanted[known])
        optimizer.zero_grad()
        loss.backward()
        optimizer.step()
        losses.append(float(loss.detach()))
        with torch.no_grad():
            for parameter, mean in zip(dirt.parameters(), means):
                mean.lerp_(parameter, max(0.01, 1 / step))
        if step % 100 == 0:
            print("step %5d  loss %.4f" % (step, sum(losses[-100:]) / 100), flush=True)

    with torch.no_grad():
        for parameter, mean in zip(dirt.parameters(), means):
            parameter.copy_(mean)
        measure(dirt, unseen)
        dirt[-1].bias.sub_(math.log(options.sure / (1 - options.sure))).mul_(STEEP)
        dirt[-1].weight.mul_(STEEP)
    weights = reader.state_dict()
    torch.save(dict(state, model=weights, mean=weights), options.out + ".part")
    os.replace(options.out + ".part", options.out)


if __name__ == "__main__":
    main()
