"""Trains the line reader on the packets that lines.draw writes.

    python3 -m lines.train PACKETS CHECKPOINT --test PACKETS [--workers N] [--minutes N] [--rate R] [--last R] [--resume CHECKPOINT]

Each packet is seen --uses times on average and then deleted. Every worker is a process with one thread and its own lines;
their gradients are averaged. Writes the running mean of the weights.
"""
import argparse
import glob
import math
import os
import random
import threading
import time
from queue import Queue

import cv2
import numpy as np
import torch
import torch.multiprocessing as mp
from torch.nn import functional as F

from lines.alphabet import LETTERS
from lines.reader import STEP, Reader

BATCH = 7000  # pixels of line in a batch of one worker


def read(name, height, rng=None):
    """The lines of a packet: picture, letters and their middles, `height` pixels high; with `rng` each a little changed."""
    with np.load(name) as packet:
        data = {k: packet[k] for k in packet.files}
    scale, lines = height / data["pixels"].shape[0], []
    ends = np.cumsum(data["lengths"])[:-1]
    pictures = np.split(data["pixels"], np.cumsum(data["widths"])[:-1], 1)
    for picture, letters, places in zip(pictures, np.split(data["letters"], ends), np.split(data["places"], ends)):
        width = max(8, round(picture.shape[1] * scale * (rng.uniform(0.92, 1.08) if rng else 1)))
        lines.append(
            (
                cv2.resize(picture, (width, height), interpolation=cv2.INTER_AREA),
                letters,
                places * width / picture.shape[1],
            )
        )
    return lines


def batches(lines, rng):
    lines = sorted(lines, key=lambda line: line[0].shape[1] + rng.uniform(-12, 12))
    start, out = 0, []
    while start < len(lines):
        count = max(1, BATCH // lines[start][0].shape[1])
        while count > 1 and count * max(line[0].shape[1] for line in lines[start : start + count]) > BATCH * 1.15:
            count -= 1
        out.append(lines[start : start + count])
        start += count
    rng.shuffle(out)
    return out


def stack(lines):
    """Pictures, letters, their numbers, places on each line, and the class wanted at each place (-1: any)."""
    width = -(-max(line[0].shape[1] for line in lines) // 8) * 8
    pictures = np.zeros((len(lines), 1, len(lines[0][0]), width), np.float32)
    wanted = np.full((len(lines), width // STEP), -1, np.int64)
    for n, (picture, letters, places) in enumerate(lines):
        pictures[n, 0, :, : picture.shape[1]] = 1 - picture / 255.0
        at = np.clip((places / STEP).astype(int), 0, width // STEP - 1)
        near = np.zeros(width // STEP + 2, bool)
        for shift in (0, 1, 2):
            near[at + shift] = True
        wanted[n, ~near[1:-1]] = 0
        wanted[n, at] = letters
        same = np.flatnonzero(np.diff(at) == 0)
        wanted[n, at[same]] = -1
    letters = torch.from_numpy(np.concatenate([line[1] for line in lines]).astype(np.int64))
    return (
        torch.from_numpy(pictures).to(memory_format=torch.channels_last),
        letters,
        torch.tensor([len(line[1]) for line in lines]),
        torch.tensor([-(-line[0].shape[1] // STEP) for line in lines]),
        torch.from_numpy(wanted),
    )


def feed(folder, height, queue, rng, uses):
    while True:
        names, lines = glob.glob(folder + "/*.npz"), []
        for name in rng.sample(names, min(4, len(names))):
            try:
                lines += read(name, height, rng)
                if rng.random() * uses < 1:
                    os.remove(name)
            except OSError:  # another worker took it
                pass
        if len(names) < 4:
            time.sleep(1)
        for batch in batches(lines, rng):
            queue.put(stack(batch))


def decode(scores):
    """The text of one line and its least certain letter."""
    chances = scores.softmax(-1)
    best, text, least, last = scores.argmax(-1).tolist(), "", 1.0, 0
    for place, n in enumerate(best):
        if n and n != last:
            text += LETTERS[n - 1]
            least = min(least, float(chances[place, n]))
        last = n
    return " ".join(text.split()), least


def distance(a, b):
    row = list(range(len(b) + 1))
    for i, x in enumerate(a):
        row, old = [i + 1], row
        for j, y in enumerate(b):
            row.append(min(row[j] + 1, old[j + 1] + 1, old[j] + (x != y)))
    return row[-1]


def score(model, lines):
    """Wrong letters in %."""
    model.eval()
    wrong = total = 0
    with torch.no_grad(), torch.autocast("cpu", torch.bfloat16):
        for batch in batches(lines, random.Random(0)):
            pictures, letters, lengths, places, _ = stack(batch)
            for scores, truth, end in zip(model(pictures).float(), letters.split(lengths.tolist()), places):
                text = "".join(LETTERS[n - 1] for n in truth.tolist())
                wrong += distance(decode(scores[:end])[0], text)
                total += len(text)
    return 100 * wrong / total


def work(rank, options, gradients, barrier, started):
    torch.set_num_threads(1)
    cv2.setNumThreads(1)
    torch.manual_seed(0)
    model = Reader(options.design).to(memory_format=torch.channels_last)
    parameters = list(model.parameters())
    optimizer = torch.optim.AdamW(parameters, options.rate, (0.9, 0.98), weight_decay=0.01)
    step, mean = 0, Reader(options.design)
    mean.load_state_dict(model.state_dict())
    if options.resume:
        state = torch.load(options.resume)
        model.load_state_dict(state["model"])
        mean.load_state_dict(state["mean"])
        step = state["step"]
    if options.settled:
        for own, running in zip(model.buffers(), mean.buffers()):
            own.copy_(running)
        model.settle()
    queue, rng = Queue(12), random.Random(time.time() + rank)
    threading.Thread(target=feed, args=(options.folder, model.height, queue, rng, options.uses), daemon=True).start()
    test = sum((read(name, model.height) for name in glob.glob(options.test + "/*.npz")), []) if rank == 0 else None
    first, seen, losses, told = step, 0, [], time.time()
    while True:
        gone = started[0].item() if rank else (time.time() - options.begin) / 60 / options.minutes
        if rank == 0:
            started[0] = gone
        barrier.wait()  # all see the same clock
        gone = started[0].item()
        if gone >= 1:
            break
        rate = options.last + (options.rate - options.last) * (1 + math.cos(math.pi * gone)) / 2
        rate *= min(1, (step - first + 1) / options.warm)
        for group in optimizer.param_groups:
            group["lr"] = rate
        model.train()
        pictures, letters, lengths, places, wanted = queue.get()
        with torch.autocast("cpu", torch.bfloat16):
            scores = model(pictures)
        scores = scores.float()
        guide = F.cross_entropy(scores.flatten(0, 1), wanted.flatten(), ignore_index=-1)
        loss = guide
        if step > options.guided:  # the places of the letters lead at first
            free = F.ctc_loss(scores.log_softmax(-1).transpose(0, 1), letters, places, lengths, zero_infinity=True)
            loss = 0.3 * guide + free
        optimizer.zero_grad()
        loss.backward()
        torch.cat([p.grad.flatten() for p in parameters], out=gradients[rank])
        barrier.wait()
        shared, at = gradients.mean(0), 0
        barrier.wait()
        shared *= min(1, options.clip / (float(shared.norm()) + 1e-6))
        for p in parameters:
            p.grad = shared[at : at + p.numel()].view_as(p)
            at += p.numel()
        optimizer.step()
        step, seen = step + 1, seen + len(lengths)
        if rank:
            continue
        losses.append(float(guide))
        keep = min(0.998, (step + 1) / (step + 20))
        with torch.no_grad():
            for a, b in zip(mean.state_dict().values(), model.state_dict().values()):
                a.copy_(a * keep + b * (1 - keep)) if a.is_floating_point() else a.copy_(b)
        if time.time() - told > options.tell or gone + 2 / 60 / options.minutes >= 1:
            told = time.time()
            print(
                "%5.1f min  step %6d  lines %7d  rate %.5f  guide %.4f  wrong %.2f %%"
                % ((told - options.begin) / 60, step, seen * options.workers, rate, np.mean(losses), score(mean, test)),
                flush=True,
            )
            losses = []
            state = dict(design=options.design, model=model.state_dict(), mean=mean.state_dict(), step=step)
            torch.save(dict(state, optimizer=optimizer.state_dict()), options.checkpoint + ".part")
            os.replace(options.checkpoint + ".part", options.checkpoint)


def main():
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    parser.add_argument("folder")
    parser.add_argument("checkpoint")
    parser.add_argument("--test", required=True)
    parser.add_argument("--resume")
    parser.add_argument("--settled", action="store_true", help="for the last part: keep the norms as they are")
    parser.add_argument("--design", default="48,1,2,5,256")
    for name, value in (
        ("workers", 2),
        ("minutes", 30.0),
        ("rate", 0.002),
        ("last", 0.0),
        ("uses", 2.0),
        ("warm", 200),
        ("guided", 600),
        ("clip", 1.0),
        ("tell", 60.0),
    ):
        parser.add_argument("--" + name, type=type(value), default=value)
    options = parser.parse_args()
    options.begin = time.time()
    size = sum(p.numel() for p in Reader(options.design).parameters())
    gradients = torch.zeros(options.workers, size).share_memory_()
    started = torch.zeros(1, dtype=torch.float64).share_memory_()
    context = mp.get_context("spawn")
    mp.spawn(work, (options, gradients, context.Barrier(options.workers), started), options.workers)


if __name__ == "__main__":
    main()
