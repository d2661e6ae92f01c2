"""Trains the line reader on the packets that lines.draw writes.

    python3 -m lines.train PACKETS CHECKPOINT --test PACKETS [--workers N] [--minutes N] [--rate R] [--last R] [--resume CHECKPOINT]

Each packet is seen --uses times on average and then deleted. Every worker is a process with one thread and its own lines;
every --apart seconds all go on from the mean of their weights, so that on a busy machine nobody waits. Writes the running
mean of the weights.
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

from lines.alphabet import INDEX, LETTERS
from lines.reader import STEP, Reader
from shared.training import keep_memory

BLANK = INDEX[" "]
BATCH = 7000  # pixels of line in a batch of one worker


def part(picture, letters, places, rng):
    """Some words of a line: what a letter is has to show in its ink, whatever stands around it."""
    blanks = [n for n, letter in enumerate(letters) if letter == BLANK]
    first, end = (sorted(rng.sample([-1, *blanks, len(letters)], 2)))
    left = int(places[first]) if first >= 0 else 0
    right = int(places[end]) if end < len(letters) else picture.shape[1]
    inside, cut = slice(first + 1, end), picture[:, left:right]
    return (cut, letters[inside], places[inside] - left) if cut.size else (picture, letters, places)


def read(name, height, rng=None):
    """The lines of a packet: picture, letters and their middles, `height` pixels high; with `rng` each a little changed."""
    with np.load(name) as packet:
        data = {k: packet[k] for k in packet.files}
    scale, lines = height / data["pixels"].shape[0], []
    ends = np.cumsum(data["lengths"])[:-1]
    pictures = np.split(data["pixels"], np.cumsum(data["widths"])[:-1], 1)
    for picture, letters, places in zip(pictures, np.split(data["letters"], ends), np.split(data["places"], ends)):
        if rng and rng.random() < 0.25:
            picture, letters, places = part(picture, letters, places, rng)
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


def free_loss(scores, letters, places, lengths):
    """What the letters cost, wherever they stand. Of rows without any the guide tells enough: their every place is blank."""
    lines = F.ctc_loss(scores.log_softmax(-1).transpose(0, 1), letters, places, lengths, reduction="none", zero_infinity=True)
    written = lengths > 0
    return (lines[written] / lengths[written]).sum() / written.sum().clamp(min=1)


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


def work(rank, options, weights, clocks, barrier):
    keep_memory()
    torch.set_num_threads(1)
    cv2.setNumThreads(1)
    torch.manual_seed(0)
    model, mean = Reader(options.design), Reader(options.design)
    step = 0
    if options.resume:
        state = torch.load(options.resume)
        model.load_state_dict(state["model"])
        mean.load_state_dict(state["mean"])
        step = state["step"]
    if options.settled:
        model.load_state_dict(mean.state_dict())
        model.settle()
    model = model.to(memory_format=torch.channels_last)
    optimizer = torch.optim.AdamW(model.parameters(), options.rate, (0.9, 0.99), weight_decay=0.01)
    values = [v for v in model.state_dict().values() if v.is_floating_point()]
    followed = [v for v in mean.state_dict().values() if v.is_floating_point()]
    queue, rng = Queue(12), random.Random(time.time() + rank)
    threading.Thread(target=feed, args=(options.folder, model.height, queue, rng, options.uses), daemon=True).start()
    test = sum((read(name, model.height) for name in glob.glob(options.test + "/*.npz")), []) if rank == 0 else None
    own, seen, gone, losses, told, met = 0, 0, 0.0, [], time.time(), time.time()
    while gone < 1:
        gone = (time.time() - options.begin) / 60 / options.minutes
        rate = options.last + (options.rate - options.last) * (1 + math.cos(math.pi * min(1, gone))) / 2
        for group in optimizer.param_groups:
            group["lr"] = rate * min(1, (own + 1) / options.warm)
        model.train()
        pictures, letters, lengths, places, wanted = queue.get()
        with torch.autocast("cpu", torch.bfloat16):
            scores = model(pictures)
        scores = scores.float()
        guide = F.cross_entropy(scores.flatten(0, 1), wanted.flatten(), ignore_index=-1)
        loss = guide
        if step > options.guided:  # the places of the letters lead at first
            loss = 0.3 * guide + free_loss(scores, letters, places, lengths)
        optimizer.zero_grad()
        loss.backward()
        torch.nn.utils.clip_grad_norm_(model.parameters(), options.clip)
        optimizer.step()
        step, own, seen = step + 1, own + 1, seen + len(lengths)
        losses.append(float(guide))
        if time.time() - met < options.apart and gone < 1:
            continue
        torch.cat([v.flatten() for v in values], out=weights[rank])
        clocks[rank] = gone
        barrier.wait()
        met, shared, at, gone = time.time(), weights.mean(0), 0, float(clocks.max())
        barrier.wait()
        with torch.no_grad():
            for value, running in zip(values, followed):
                value.copy_(shared[at : at + value.numel()].view_as(value))
                running.lerp_(value, 0.1)
                at += value.numel()
        if rank == 0 and (time.time() - told > options.tell or gone >= 1):
            told = time.time()
            state = dict(design=options.design, model=model.state_dict(), mean=mean.state_dict(), step=step)
            torch.save(state, options.checkpoint + ".part")
            os.replace(options.checkpoint + ".part", options.checkpoint)
            print(
                "%5.1f min  step %6d  lines %7d  rate %.5f  guide %.4f  wrong %.2f %%"
                % (
                    (told - options.begin) / 60,
                    step,
                    seen * options.workers,
                    rate,
                    np.mean(losses),
                    score(mean, test),
                ),
                flush=True,
            )
            losses = []


def main():
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    parser.add_argument("folder")
    parser.add_argument("checkpoint")
    parser.add_argument("--test", required=True)
    parser.add_argument("--resume")
    parser.add_argument("--settled", action="store_true", help="for the last part: keep the norms as they are")
    parser.add_argument("--design", default="48,2,3,7,256")
    for name, value in (
        ("workers", 2),
        ("minutes", 30.0),
        ("rate", 0.002),
        ("last", 0.0),
        ("uses", 2.0),
        ("warm", 200),
        ("guided", 600),
        ("clip", 1.0),
        ("apart", 12.0),
        ("tell", 240.0),
    ):
        parser.add_argument("--" + name, type=type(value), default=value)
    options = parser.parse_args()
    options.begin = time.time()
    size = sum(v.numel() for v in Reader(options.design).state_dict().values() if v.is_floating_point())
    weights = torch.zeros(options.workers, size).share_memory_()
    clocks = torch.zeros(options.workers).share_memory_()
    mp.spawn(work, (options, weights, clocks, mp.get_context("spawn").Barrier(options.workers)), options.workers)


if __name__ == "__main__":
    main()
