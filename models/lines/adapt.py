"""Teaches a reader new wording, and leaves alone how it sees letters.

    python3 -m lines.adapt MODEL.onnx START.pt PACKETS OUT.pt [--minutes N] [--share S] [--count N]

START.pt is what lines.restore makes of MODEL.onnx, PACKETS come from lines.draw. Only the layers along the line are trained, on
what those before them give, which is kept: four times as fast as lines.train. OUT.pt takes over a share of the change; with
all of it numbers lose digits.
"""
import glob
import os
import random
import tempfile
import time

import torch
from torch.nn import functional as F

from lines.extend import begin_with, watched
from lines.train import batches, free_loss, read, stack
from shared.runtime import Runtime


def see(model, packets):
    """For each batch of lines what the trained layers are given, as half floats, and its letters."""
    with tempfile.TemporaryDirectory() as folder:
        file, names = watched(model, folder)
        runtime, seen, rng = Runtime(file, ["image"], names[:1]), [], random.Random(1)
    for packet in packets:
        for batch in batches(read(packet, 48, rng), rng):
            pictures, *rest = stack(batch)
            shapes = runtime((255 * (1 - pictures)).contiguous().numpy())[0]
            seen.append((torch.from_numpy(shapes.copy()).half(), *rest))
    return seen


def main():
    options, state, reader = begin_with(__doc__, minutes=20.0, share=0.6, rate=0.0006, count=40)
    rng = random.Random()
    reader.settle()
    seen = see(options.model, sorted(glob.glob(options.packets + "/*.npz"))[: options.count])
    print("%d batches seen" % len(seen), flush=True)

    names, trained = zip(*(part for part in reader.named_parameters() if not part[0].startswith(("body.", "fold.", "dirt."))))
    before, means = ([p.detach().clone() for p in trained] for _ in range(2))
    optimizer, begin, gone, losses = torch.optim.AdamW(trained, weight_decay=0.01), time.time(), 0.0, []
    while gone < 1:
        shapes, letters, lengths, places, wanted = rng.choice(seen)
        gone = (time.time() - begin) / 60 / options.minutes
        optimizer.param_groups[0]["lr"] = options.rate * max(0, 1 - gone) * min(1, (len(losses) + 1) / 60)
        with torch.autocast("cpu", torch.bfloat16):
            scores = reader.tell(shapes.float())
        scores = scores.float()
        guide = F.cross_entropy(scores.flatten(0, 1), wanted.flatten(), ignore_index=-1)
        optimizer.zero_grad()
        (0.3 * guide + free_loss(scores, letters, places, lengths)).backward()
        torch.nn.utils.clip_grad_norm_(trained, 1.0)
        optimizer.step()
        losses.append(float(guide.detach()))
        with torch.no_grad():
            for parameter, mean in zip(trained, means):
                mean.lerp_(parameter, max(0.01, 1 / len(losses)))
        if len(losses) % 1000 == 0 or gone >= 1:
            print("%5.1f min  step %6d  guide %.4f" % (gone * options.minutes, len(losses), sum(losses[-1000:]) / 1000), flush=True)
            blended = (old.lerp(mean, options.share) for old, mean in zip(before, means))
            weights = dict(reader.state_dict(), **dict(zip(names, blended)))
            torch.save(dict(state, model=weights, mean=weights), options.out + ".part")
            os.replace(options.out + ".part", options.out)


if __name__ == "__main__":
    main()
