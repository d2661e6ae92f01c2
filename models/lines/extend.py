"""Teaches a reader signs, raised and lowered figures, and nothing else.

    python3 -m lines.extend MODEL.onnx START.pt PACKETS OUT.pt [--minutes N] [--count N] [--less N]

START.pt is what lines.restore makes of MODEL.onnx, PACKETS come from lines.draw with --signs 0.6. Only the layers for signs are
trained, so all letters score as before; what the others give for each line is kept, which makes a round a matter of seconds.
What is alike, such as 2 and ₂, is then settled by --less: how much less likely signs become. Raise it until numbers read as well
as with the old file.
"""
import argparse
import glob
import os
import random
import tempfile
import time
from concurrent.futures import ThreadPoolExecutor

import cv2
import onnx
import torch
from torch.nn import functional as F

from lines.alphabet import SIGNS
from lines.reader import Reader
from lines.train import batches, free_loss, read, stack
from shared.runtime import Runtime
from shared.training import keep_memory


def begin_with(usage, **values):
    """The command line of a training that goes on from a reader, with its options and what they are unless
    told; and that reader."""
    parser = argparse.ArgumentParser(description=usage.split("\n")[0])
    for name in ("model", "start", "packets", "out"):
        parser.add_argument(name)
    for name, value in values.items():
        parser.add_argument("--" + name, type=type(value), default=value)
    options = parser.parse_args()
    keep_memory()
    cv2.setNumThreads(1)
    state = torch.load(options.start)
    reader = Reader(state["design"])
    reader.load_state_dict(state["mean"])
    return options, state, reader


def watched(file, folder):
    """The model with two more outputs: what the signs' layers are given."""
    model = onnx.load(file)
    shapes = {i.name: i.dims for i in model.graph.initializer}
    fold = next(n for n in model.graph.node if n.op_type == "Conv" and shapes[n.input[1]][2] == 6)
    fold = next(n for n in model.graph.node if fold.output[0] in n.input)
    along = next(n for n in model.graph.node if n.op_type == "Gather")
    names = [fold.output[0], along.input[0]]
    for name in names:
        model.graph.output.append(onnx.helper.make_tensor_value_info(name, 1, None))
    onnx.save(model, folder + "/watched.onnx")
    return folder + "/watched.onnx", names


def see(model, names, packets):
    """For each batch of lines what the trained layers make of it, as half floats, and its letters."""
    runtime, seen, rng = Runtime(model, ["image"], names), [], random.Random(packets[0])
    for packet in packets:
        lines = read(packet, 48, rng)
        lines = [line for line in lines if (line[1] > SIGNS).any() or rng.random() < 0.4]
        for batch in batches(lines, rng):
            pictures, letters, lengths, places, wanted = stack(batch)
            found = runtime((255 * (1 - pictures)).contiguous().numpy())
            found = torch.cat([torch.from_numpy(f.copy()) for f in found], 1).half()
            seen.append((found, letters, lengths, places, wanted))
    return seen


def save(state, reader, means, options):
    weights = reader.state_dict()
    weights.update(("signs." + name, mean) for (name, _), mean in zip(reader.signs.named_parameters(), means))
    weights["signs.4.bias"] = means[-1] - options.less
    torch.save(dict(state, model=weights, mean=weights), options.out + ".part")
    os.replace(options.out + ".part", options.out)


def main():
    options, state, reader = begin_with(__doc__, minutes=20.0, less=1.0, rate=0.002, count=40)
    rng = random.Random()
    reader.eval()
    begin = time.time()
    packets = sorted(glob.glob(options.packets + "/*.npz"))[: options.count]
    with tempfile.TemporaryDirectory() as folder, ThreadPoolExecutor(2) as pool:
        model, names = watched(options.model, folder)
        seen = sum(pool.map(lambda part: see(model, names, part), (packets[::2], packets[1::2])), [])
    print("%d batches seen in %.1f min" % (len(seen), (time.time() - begin) / 60), flush=True)

    weights, bias, wide = reader.weights().detach(), reader.bias.detach(), reader.own.shape[1]
    known = [F.linear(found[:, wide:, 0].float().transpose(1, 2), weights, bias).half() for found, *_ in seen]
    trained = list(reader.signs.parameters())
    means = [p.detach().clone() for p in trained]
    optimizer, begin, gone, steps = torch.optim.AdamW(trained, weight_decay=0.01), time.time(), 0.0, 0
    while gone < 1:
        losses = 0.0
        for n in rng.sample(range(len(seen)), len(seen)):
            found, letters, lengths, places, wanted = seen[n]
            gone = (time.time() - begin) / 60 / options.minutes
            optimizer.param_groups[0]["lr"] = options.rate * (max(0, 1 - gone) + 0.01)
            scores, more = known[n].float(), reader.signs(found.float())[:, :, 0].transpose(1, 2)
            scores = torch.cat([scores[:, :, : SIGNS + 1], scores[:, :, SIGNS + 1 :] + more], 2)
            guide = F.cross_entropy(scores.flatten(0, 1), wanted.flatten(), ignore_index=-1)
            optimizer.zero_grad()
            (guide + free_loss(scores, letters, places, lengths)).backward()
            torch.nn.utils.clip_grad_norm_(trained, 1.0)
            optimizer.step()
            steps, losses = steps + 1, losses + float(guide.detach())
            with torch.no_grad():
                for parameter, mean in zip(trained, means):
                    mean.lerp_(parameter, max(0.01, 1 / steps))
            if gone >= 1:
                break
        print("%5.1f min  step %6d  guide %.4f" % ((time.time() - begin) / 60, steps, losses / len(seen)), flush=True)
        save(state, reader, means, options)


if __name__ == "__main__":
    main()
