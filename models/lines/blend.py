"""Mixes the weights of a reader that was trained on with those it began from.

    python3 -m lines.blend START.pt TRAINED.pt OUT.pt [--share S]

The mixture keeps what the old one read well and most of what was learned: often it reads better than either.
"""
import argparse

import torch


def main():
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    for name in ("start", "trained", "out"):
        parser.add_argument(name)
    parser.add_argument("--share", type=float, default=0.7, help="of the trained one")
    options = parser.parse_args()
    start, trained = torch.load(options.start), torch.load(options.trained)
    weights = {k: start["mean"][k].lerp(v, options.share) if v.is_floating_point() else v for k, v in trained["mean"].items()}
    torch.save(dict(trained, model=weights, mean=weights), options.out)


if __name__ == "__main__":
    main()
