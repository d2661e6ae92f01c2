"""Trains a network on all processor cores.

On a processor many workers of one thread each are far faster than one worker with many threads. Each takes its own small
batch; the gradients are averaged through shared memory. A step uses the gradients of the step before, so that nobody waits
for a worker that is late for once. The learning rate follows the clock, so a training always ends when its time is up. The
file holds the moving average of the weights and is written anew every two minutes.
"""
import argparse
import copy
import ctypes
import glob
import json
import math
import os
import random
import time
from dataclasses import dataclass
from typing import Callable

import cv2
import numpy as np
import torch
from torch import multiprocessing

MEAN, STD = np.array([0.485, 0.456, 0.406], np.float32), np.array(
    [0.229, 0.224, 0.225], np.float32
)  # of the pictures' planes


@dataclass
class Task:
    network: Callable  # makes one with new weights
    weights: Callable  # reads those to go on from out of a file
    losses: Callable  # (network, samples, random.Random): each part of the loss by its name
    clip: float  # the longest gradient


def read_index(*folders):
    """The samples in folders of drawn pictures: one JSON object each, with the picture's full path as "file"."""
    samples = []
    for name in sorted(n for f in folders for n in glob.glob(os.path.join(f, "*.jsonl"))):
        with open(name) as lines:
            for line in lines:
                if line.endswith("\n"):  # the last one may still be being written
                    sample = json.loads(line)
                    sample["file"] = os.path.join(os.path.dirname(name), sample["file"])
                    samples.append(sample)
    return samples


def levels(rng):
    """What each byte of a picture becomes for the network, at times a little lighter, darker or paler: [256, 3]."""
    tone = np.arange(256) / 255.0
    if rng.random() < 0.5:
        tone = tone ** rng.uniform(0.6, 1.6) * rng.uniform(0.8, 1.05) + rng.uniform(-0.05, 0.1)
    return ((tone.clip(0, 1)[:, None] - MEAN) / STD).astype(np.float32)


def keep_memory():
    """Lets freed memory stay with the process: to fetch it anew for every step costs a third of the time."""
    libc = ctypes.CDLL(None)
    for option, value in ((-4, 0), (-1, 2**31 - 1), (-2, 2**28)):  # mmap_max, trim_threshold, top_pad
        libc.mallopt(option, value)


def follow(average, model, keep):
    with torch.no_grad():
        for a, b in zip(average.state_dict().values(), model.state_dict().values()):
            a.mul_(keep).add_(b, alpha=1 - keep) if a.is_floating_point() else a.copy_(b)


def work(rank, task, options, gradients, written):
    keep_memory()
    torch.set_num_threads(1)
    cv2.setNumThreads(1)
    torch.manual_seed(0)  # all workers begin with the same weights
    model = task.network().to(memory_format=torch.channels_last)
    if options.start:
        model.load_state_dict(task.weights(options.start))
    average, rng, parent = copy.deepcopy(model), random.Random(options.seed * 100 + rank), os.getppid()
    decay = [p for p in model.parameters() if p.dim() > 1]
    plain = [p for p in model.parameters() if p.dim() == 1]
    optimizer = torch.optim.AdamW(
        [{"params": decay, "weight_decay": 0.02}, {"params": plain, "weight_decay": 0.0}], lr=1e-3
    )
    parameters = decay + plain
    begin, saved, step, samples, queue, history = time.time(), time.time(), 0, [], [], []
    while True:
        if not queue:  # a new round over this worker's share; samples may have been added meanwhile
            samples = read_index(*options.folders)[rank :: options.workers]
            queue = rng.sample(samples, len(samples))
        batch, queue = queue[: options.batch], queue[options.batch :]
        losses = task.losses(model, batch, rng)
        optimizer.zero_grad(set_to_none=True)
        sum(losses.values()).backward()
        shared = gradients[step % 4]  # a worker is at most one step ahead of those that still read
        shared[rank, :-1] = torch.cat([p.grad.flatten() for p in parameters])
        shared[rank, -1] = (time.time() - begin) / 60 / options.minutes  # all workers go by the same clock
        written[rank] = step + 1
        if not step:
            step = 1
            continue
        while int(written.min()) < step:
            if os.getppid() != parent:  # the run was stopped
                return
            time.sleep(0.002)
        shared = gradients[(step - 1) % 4]
        mean, progress, at = shared.mean(0), min(1.0, float(shared[0, -1])), 0
        mean *= min(1.0, task.clip / float(mean[:-1].norm()))
        for p in parameters:
            p.grad.copy_(mean[at : at + p.numel()].view_as(p))
            at += p.numel()
        for group in optimizer.param_groups:
            group["lr"] = (
                options.rate * min(1, (step + 1) / 200) * (0.02 + 0.98 * (1 + math.cos(math.pi * progress)) / 2)
            )
        optimizer.step()
        step += 1
        if rank == 0:
            follow(average, model, min(0.997, step / (step + 10)))
            history.append([float(v) for v in losses.values()])
            if step % 100 == 0:
                parts = zip(losses, np.mean(history[-100:], 0))
                print(
                    "%5.1f min  step %d  %d samples  %s  %.0f a second"
                    % (
                        progress * options.minutes,
                        step,
                        len(samples) * options.workers,
                        "  ".join("%s %.3f" % p for p in parts),
                        step * options.batch * options.workers / (time.time() - begin),
                    ),
                    flush=True,
                )
            if time.time() - saved > 120 or progress >= 1:
                saved = time.time()
                torch.save(average.state_dict(), options.model + ".new")
                os.replace(options.model + ".new", options.model)
        if progress >= 1:
            return


def run(task, description, minutes, batch):
    parser = argparse.ArgumentParser(description=description)
    parser.add_argument("folders", nargs="+", help="with drawn samples")
    parser.add_argument("model", help="file for the weights")
    parser.add_argument("--minutes", type=float, default=minutes)
    parser.add_argument("--workers", type=int, default=os.cpu_count())
    parser.add_argument("--batch", type=int, default=batch, help="samples per worker and step")
    parser.add_argument("--rate", type=float, default=2e-3)
    parser.add_argument("--seed", type=int, default=1)
    parser.add_argument("--start", help="weights to go on from")
    options = parser.parse_args()
    torch.set_num_threads(1)  # the workers are forks of this process
    size = sum(p.numel() for p in task.network().parameters())
    print("%d parameters" % size, flush=True)
    # One more value per row than there are gradients: the worker's clock.
    gradients = torch.zeros(4, options.workers, size + 1).share_memory_()
    written = torch.zeros(options.workers, dtype=torch.int64).share_memory_()  # steps whose gradients are there
    multiprocessing.start_processes(work, (task, options, gradients, written), options.workers, start_method="fork")
