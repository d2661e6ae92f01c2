"""Trains the layout detector on the pages that layout.pages made.

    python3 -m layout.train FOLDER... MODEL.pt [--minutes 90] [--workers 7] [--start OLD.pt --rate 7e-4]
"""
import cv2
import numpy as np
import torch
from torch.nn import functional

from layout.detector import LENGTHS, Detector, boxes_from, places
from shared.drawing import SIDE
from shared.training import Task, levels, run


def boxes_of(page):
    """[class, x0, y0, x1, y1] in rows."""
    return np.array(page["boxes"], np.float32).reshape(-1, 5)


def load(page, rng):
    """One training picture: the stored page, shifted, stretched and toned a little."""
    image, boxes = cv2.imread(page["file"])[..., ::-1], boxes_of(page)
    if rng.random() < 0.5:
        zoom = np.array([rng.uniform(0.85, 1.12), rng.uniform(0.85, 1.12)])
        shift = np.array([rng.uniform(-0.04, 0.04), rng.uniform(-0.04, 0.04)]) * SIDE + (1 - zoom) * SIDE / 2
        edge = tuple(int(v) for v in np.median(image[::40, ::40].reshape(-1, 3), 0))
        image = cv2.warpAffine(
            image, np.array([[zoom[0], 0, shift[0]], [0, zoom[1], shift[1]]]), (SIDE, SIDE), borderValue=edge
        )
        whole = boxes[:, 1:] * np.tile(zoom, 2) + np.tile(shift, 2)
        boxes[:, 1:] = whole.clip(0, SIDE)
        area = lambda b: (b[:, 2] - b[:, 0]) * (b[:, 3] - b[:, 1])
        boxes = boxes[area(boxes[:, 1:]) > 0.4 * area(whole)]
    if rng.random() < 0.3:
        image = np.repeat(cv2.cvtColor(image, cv2.COLOR_RGB2GRAY)[..., None], 3, 2)
    return cv2.LUT(np.ascontiguousarray(image), levels(rng)[None]), boxes


def overlap(a, b):
    """Intersection over union and the generalised form, of matching boxes."""
    low, high = torch.maximum(a[..., :2], b[..., :2]), torch.minimum(a[..., 2:], b[..., 2:])
    common = (high - low).clamp(0).prod(-1)
    total = (a[..., 2:] - a[..., :2]).clamp(0).prod(-1) + (b[..., 2:] - b[..., :2]).prod(-1) - common + 1e-6
    hull = (torch.maximum(a[..., 2:], b[..., 2:]) - torch.minimum(a[..., :2], b[..., :2])).prod(-1) + 1e-6
    return common / total, common / total - (hull - total) / hull


@torch.no_grad()
def assign(scores, lengths, truth, centres, count=10):
    """Chooses for every true box the places that score and fit it best.

    Returns the chosen places, the true box of each, and the class score each should reach."""
    labels, true = truth[:, 0].long(), truth[:, 1:]
    middle, half = (true[:, :2] + true[:, 2:]) / 2, ((true[:, 2:] - true[:, :2]) / 2).clamp(
        min=torch.tensor([4.1, 2.1])
    )
    inside = ((centres[None] - middle[:, None]).abs() < half[:, None]).all(-1)
    owner, place = inside.nonzero(as_tuple=True)
    fits, table = torch.zeros(2, len(truth), len(centres))
    fits[owner, place] = fit = overlap(boxes_from(lengths[place].float(), centres[place]), true[owner])[0]
    table[owner, place] = scores[place, labels[owner]].sqrt() * fit**4 + 1e-9
    best = table.topk(count, 1)
    chosen = torch.zeros_like(table).scatter_(1, best.indices, best.values)
    strongest = chosen.max(0)
    place = strongest.values.nonzero().flatten()
    owner = strongest.indices[place]
    quality, fit = strongest.values[place], fits[owner, place]
    top_quality = torch.zeros(len(truth)).scatter_reduce_(0, owner, quality, "amax")
    top_fit = torch.zeros(len(truth)).scatter_reduce_(0, owner, fit, "amax")
    return place, owner, quality / top_quality[owner] * top_fit[owner]


def losses_of(model, pages, rng):
    loaded = [load(p, rng) for p in pages]
    images, centres = torch.from_numpy(np.stack([image for image, _ in loaded])).permute(0, 3, 1, 2), places()
    with torch.autocast("cpu", torch.bfloat16):
        classes, lengths = model(images)
    classes, wanted, parts = classes.float(), torch.zeros(classes.shape), []
    for n, (_, boxes) in enumerate(loaded):
        if not len(boxes):
            continue
        truth = torch.from_numpy(boxes)
        place, owner, target = assign(classes[n].detach().sigmoid(), lengths[n].detach(), truth, centres)
        wanted[n, place, truth[owner, 0].long()] = target
        parts.append((lengths[n, place].float(), centres[place], truth[owner, 1:], target))
    # Focal weight: places without an object count by how wrong they are.
    weight = torch.where(wanted > 0, torch.ones_like(wanted), 0.75 * classes.detach().sigmoid() ** 2)
    class_loss = (functional.binary_cross_entropy_with_logits(classes, wanted, reduction="none") * weight).sum()
    if not parts:
        return {"class": class_loss, "box": torch.zeros(()), "side": torch.zeros(())}
    logits, centre, true, target = (torch.cat(p) for p in zip(*parts))
    total = target.sum().clamp(min=1)
    target = target + 0.05
    box_loss = ((1 - overlap(boxes_from(logits, centre), true)[1]) * target).sum()
    sides = torch.cat([centre - true[:, :2], true[:, 2:] - centre], 1).clamp(0, SIDE - 0.1)
    upper = torch.bucketize(sides, LENGTHS, right=True).clamp(1, len(LENGTHS) - 1)
    share = (sides - LENGTHS[upper - 1]) / (LENGTHS[upper] - LENGTHS[upper - 1])
    logits = logits.log_softmax(-1)
    below, above = (logits.gather(-1, n[..., None])[..., 0] for n in (upper - 1, upper))
    side_loss = -(above * share + below * (1 - share))
    side_loss = (side_loss.mean(1) * target).sum()
    return {"class": class_loss / total, "box": 2 * box_loss / total, "side": 0.5 * side_loss / total}


if __name__ == "__main__":
    run(Task(Detector, torch.load, losses_of, 8), __doc__.split("\n")[0], 90, 8)
