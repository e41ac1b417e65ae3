"""Trains the document finder: a small network that marks sheets of paper, cards and open books in a camera picture.

It starts from nothing and learns from the pictures that sheet_pictures.py draws: train_document_finder.py PHOTOS
"""

import argparse
import collections
import os
import time

os.environ["OMP_NUM_THREADS"] = "1"  # one thread a worker: the workers share the cores
# Memory that is given back and fetched again for each picture makes the workers four times slower.
os.environ |= {"MALLOC_MMAP_THRESHOLD_": "4000000000", "MALLOC_TRIM_THRESHOLD_": "8000000000", "MALLOC_TOP_PAD_": "268435456"}

import cv2
import numpy as np
import torch
import torch.distributed as dist
import torch.nn as nn
import torch.nn.functional as F

from sheet_pictures import SIDE, pictures


def conv(i, o, stride=1):
    return nn.Sequential(nn.Conv2d(i, o, 3, stride, 1, bias=False), nn.BatchNorm2d(o))


class Block(nn.Sequential):
    def forward(self, x):
        x = F.relu(self[0](x))
        return F.relu(x + self[1](x))


class Finder(nn.Module):
    """Down to 8 x 8 cells and up again to 64 x 64. Plain convolutions: both torch and the browser's runtime are fast at them."""

    def __init__(self):
        super().__init__()
        widths = (16, 24, 40, 80, 144)
        self.stem = conv(3, widths[0], 2)
        self.down = nn.ModuleList(Block(conv(i, o, 2), conv(o, o)) for i, o in zip(widths, widths[1:]))
        self.deep = nn.ModuleList(Block(conv(o, o), conv(o, o)) if o > 40 else nn.Identity() for o in widths[1:])
        self.whole = nn.Linear(widths[-1], widths[-1])  # what the picture as a whole says to every cell
        self.side = nn.ModuleList(nn.Conv2d(o, i, 1) for i, o in zip(widths[1:], widths[2:]))
        self.up = nn.ModuleList(conv(i, i) for i in widths[1:-1])
        self.out = nn.Conv2d(widths[1], 3, 1)

    def forward(self, x):
        levels = [F.relu(self.stem(x))]
        for down, deep in zip(self.down, self.deep):
            levels.append(deep(down(levels[-1])))
        y = levels.pop()
        y = y + self.whole(y.mean((2, 3)))[:, :, None, None]
        for side, up in zip(reversed(self.side), reversed(self.up), strict=True):
            y = F.relu(up(F.interpolate(side(y), scale_factor=2.0) + levels.pop()))
        return self.out(y)


def lit(x):
    """The same brightness for every picture, so that a dim room looks like a bright one; the black beside it doesn't count."""
    return x / ((x * x).mean((1, 2, 3), keepdim=True) / (x > 0).float().mean((1, 2, 3), keepdim=True) + 1).sqrt() - 1


class Shipped(Finder):
    """As the app calls it: bytes of an RGB picture in; for each cell, inside a sheet, its edge and its corner from 0 to 1."""

    def forward(self, rgb):
        return torch.sigmoid(super().forward(lit(rgb.permute(2, 0, 1)[None].float())))[0]


def save(net, path):
    torch.save(net.state_dict(), f"{path}.pt")
    shipped = Shipped().eval()
    shipped.load_state_dict(net.state_dict())
    example, names = torch.zeros(SIDE, SIDE, 3, dtype=torch.uint8), {"input_names": ["rgb"], "output_names": ["cells"]}
    torch.onnx.export(shipped, example, path, **names, opset_version=17)


def train(rank, args):
    """One of several workers. Each draws its own pictures; after every step they share what they learnt."""
    os.nice(10)
    cv2.setNumThreads(1)
    torch.set_num_threads(1)
    torch.manual_seed(args.seed)
    dist.init_process_group("gloo", init_method="tcp://127.0.0.1:29517", rank=rank, world_size=args.workers)
    r, source = np.random.default_rng([args.seed, rank, 1]), pictures(args.photos, [args.seed, rank])
    pool = collections.deque((next(source) for _ in range(200)), maxlen=2500)
    net = Finder().to(memory_format=torch.channels_last)
    net.load_state_dict(torch.load(args.resume) if args.resume else net.state_dict())
    optimizer = torch.optim.AdamW(net.parameters(), lr=2e-3, weight_decay=1e-3)
    start, step, share = time.time(), 0, 0.0
    while share < 1:
        optimizer.param_groups[0]["lr"] = 2e-3 * min(1, (step + 1) / 100) * (0.01 + 0.99 * (1 + np.cos(np.pi * share)) / 2)
        until = time.time() + 0.8 * (step % 16 == 0)  # all draw new pictures at the same time, so that none waits for another
        while time.time() < until:
            pool.append(next(source))
        chosen = [pool[i] for i in (*r.integers(-40, 0, 4), *r.integers(len(pool), size=12))]
        x, y = (torch.from_numpy(np.stack(part)).permute(0, 3, 1, 2) for part in zip(*chosen))
        if r.random() < 0.5:
            x, y = x.flip(3), y.flip(3)
        x, y = x.float(), y.float() / 255
        if share < 0.3:  # the first lessons are cheaper on small pictures
            x, y = F.avg_pool2d(x, 2), F.avg_pool2d(y, 2)
        z = net(lit(x).contiguous(memory_format=torch.channels_last))
        p, each = torch.sigmoid(z), torch.tensor([1.0, 3.0, 8.0])[:, None, None]
        loss = (F.binary_cross_entropy_with_logits(z, y, pos_weight=each, reduction="none") * (1 + 2 * y[:, 1:2])).mean()
        loss = loss + 0.3 * (1 - (2 * (p * y).sum((2, 3)) + 50) / (p.sum((2, 3)) + y.sum((2, 3)) + 50)).mean()
        optimizer.zero_grad()
        loss.backward()
        done = torch.tensor([(time.time() - start) / 60 / args.minutes])
        flat = torch.cat([*(weights.grad.flatten() for weights in net.parameters()), done]) / args.workers
        dist.all_reduce(flat)
        *parts, done = flat.split([*(weights.numel() for weights in net.parameters()), 1])
        for weights, part in zip(net.parameters(), parts):
            weights.grad.copy_(part.view_as(weights))
        nn.utils.clip_grad_norm_(net.parameters(), 1.0)
        optimizer.step()
        step, share = step + 1, done.item()
        if rank == 0 and (step % 200 == 0 or share >= 1):
            print(f"step {step}, {share:.1%} of the time, loss {loss.item():.4f}", flush=True)
            save(net, args.out)


if __name__ == "__main__":
    parser = argparse.ArgumentParser()
    parser.add_argument("photos", help="a folder of photographs")
    parser.add_argument("--minutes", type=float, default=60)
    parser.add_argument("--workers", type=int, default=os.cpu_count())
    parser.add_argument("--seed", type=int, default=7)
    parser.add_argument("--resume", help="weights (.pt) to go on from")
    parser.add_argument("--out", default="document-finder.onnx")
    args = parser.parse_args()
    torch.multiprocessing.spawn(train, (args,), args.workers)
