"""Teaches lamps.bin, the tiny network that drops most candidates, on from where it stands:
teach_lamps.py MINUTES MODEL OUT CROPS…  (MODEL may be "none")"""

import sys
import time

import numpy as np
import torch
import torch.nn.functional as functional

side, hidden = 40, 24
# As lamp-network.ts reads them: from, to, step, edge.
layers = ((3, 12, 2, 1), (12, 24, 2, 1), (24, 40, 2, 1), (40, 48, 1, 0))
shapes = [shape for start, end, *_ in layers for shape in ((3, 3, start, end), (end,))]
shapes += [(9 * 48, hidden), (hidden,), (hidden, 2), (2,)]


def read_weights(file):
    if file == "none":
        return [torch.randn(shape) * (2 / np.prod(shape[:-1])) ** 0.5 * (len(shape) > 1) for shape in shapes]
    values, weights = np.fromfile(file, "<f2").astype(np.float32), []
    for shape in shapes:
        size = int(np.prod(shape))
        weights.append(torch.from_numpy(values[:size].reshape(shape).copy()))
        values = values[size:]
    return weights


def judge(weights, pictures):
    seen = pictures.permute(0, 3, 1, 2)
    for place, (_, _, step, edge) in enumerate(layers):
        kernel = weights[2 * place].permute(3, 2, 0, 1)
        seen = functional.conv2d(seen, kernel, weights[2 * place + 1], step, edge).relu()
    known = (seen.permute(0, 2, 3, 1).flatten(1) @ weights[8] + weights[9]).relu()
    return known @ weights[10] + weights[11]


def report(weights, pictures, are_lamps, colours):
    with torch.no_grad():
        answers = judge(weights, torch.from_numpy(pictures).float() / 255).numpy()[np.arange(len(colours)), colours]
    for colour, name in enumerate(("red", "green")):
        others = answers[(colours == colour) & (are_lamps == 0)]
        lamps = answers[(colours == colour) & (are_lamps > 0)]
        print(f"  {name}: {np.mean(lamps > np.quantile(others, 0.99)):.3f} found where 1 of 100 others is taken for one")


def main(minutes, model, out, *crops):
    torch.manual_seed(1)
    np.random.seed(1)
    data = [np.load(file) for file in crops]
    pictures = np.concatenate([part["X"] for part in data]).reshape(-1, side, side, 3)
    are_lamps, colours = (np.concatenate([part[name] for part in data]) for name in "YC")
    held_back = len(colours) // 12
    check = lambda: report(weights, pictures[:held_back], are_lamps[:held_back], colours[:held_back])
    weights = [weight.requires_grad_() for weight in read_weights(model)]
    check()
    optimizer = torch.optim.Adam(weights, lr=0)
    start = time.time()
    while (passed := (time.time() - start) / (float(minutes) * 60)) < 1:
        optimizer.param_groups[0]["lr"] = 1.5e-3 * (1 - passed) + 1e-6
        chosen = np.random.randint(held_back, len(colours), 256)
        light = (0.75 + 0.5 * torch.rand(256, 1, 1, 1)) * (0.94 + 0.12 * torch.rand(256, 1, 1, 3))
        answers = judge(weights, (torch.from_numpy(pictures[chosen]).float() / 255 * light).clamp(0, 1))
        colour, is_lamp = (torch.from_numpy(part[chosen].astype(np.int64)) for part in (colours, are_lamps))
        # A wrong green is worse than a lamp that is missed.
        worth = torch.where(is_lamp > 0, 1.0, torch.where(colour > 0, 3.0, 1.5))
        answer = answers[torch.arange(256), colour]
        loss = functional.binary_cross_entropy_with_logits(answer, is_lamp.float() * 0.98 + 0.005, worth)
        optimizer.zero_grad()
        loss.backward()
        optimizer.step()
    check()
    torch.cat([weight.detach().flatten() for weight in weights]).numpy().astype("<f2").tofile(out)


if __name__ == "__main__":
    main(*sys.argv[1:])
