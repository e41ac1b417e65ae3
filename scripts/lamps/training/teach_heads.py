"""Teaches heads.onnx on from where it stands: teach_heads.py MINUTES MODEL OUT CROPS…"""

import copy
import random
import sys
import time

import cv2
import numpy as np
import torch
import torch.nn.functional as functional

from onnx_model import OnnxModel

side, margin = 96, 8
green = 1
# The first layers stay as photographs have taught them.
first_taught = 101


def read(files):
    """The middle of each crop, whether it shows a lit lamp, and of which colour it is or would be."""
    pictures, are_lamps, colours = [], [], []
    for file in files:
        data = np.load(file)
        ends = np.cumsum(data["N"])
        packed = data["F"]
        for start, end in zip(ends - data["N"], ends):
            picture = cv2.imdecode(packed[start:end], 1)[..., ::-1]
            edge = (len(picture) - side) // 2 - margin
            pictures.append(picture[edge:-edge, edge:-edge].copy())
        are_lamps.append(data["Y"])
        colours.append(data["C"])
    return np.stack(pictures), np.concatenate(are_lamps), np.concatenate(colours)


def spoil(pictures):
    """What hands, light and cameras do to them."""
    count = len(pictures)
    right, down = np.random.randint(0, 2 * margin + 1, 2)
    seen = torch.from_numpy(pictures[:, down : down + side, right : right + side]).float() / 255
    if np.random.rand() < 0.5:
        seen = seen.flip(2)
    some = lambda share: (torch.rand(count, 1, 1, 1) < share).float()
    between = lambda least, most, channels=1: least + (most - least) * torch.rand(count, 1, 1, channels)
    seen = seen ** (1 + some(0.4) * (between(0.6, 1.35) - 1))
    seen = seen * (1 + some(0.5) * (between(0.88, 1.14, 3) - 1))
    # Too much light: lamps turn pale, their colour stays at the edge.
    bright = seen * (1 + some(0.3) * between(0.1, 0.9))
    seen = bright + (bright - 1).clamp(0).sum(3, keepdim=True) * 0.3
    if np.random.rand() < 0.4:
        small = functional.interpolate(seen.permute(0, 3, 1, 2), scale_factor=np.random.uniform(0.3, 0.8), mode="area")
        seen = functional.interpolate(small, size=(side, side), mode="bilinear", align_corners=False).permute(0, 2, 3, 1)
    return (seen + torch.randn_like(seen) * some(0.4) * between(0, 0.03)).clamp(0, 1)


def report(model, pictures, are_lamps, colours):
    """How many lamps are found where one of 100, and one of 1000, other things are taken for one."""
    middle = pictures[:, margin:-margin, margin:-margin]
    with torch.no_grad():
        parts = [model(torch.from_numpy(middle[at : at + 256]).float() / 255) for at in range(0, len(middle), 256)]
    answers = torch.cat(parts).numpy()[np.arange(len(colours)), colours]
    for colour, name in enumerate(("red", "green")):
        others = answers[(colours == colour) & (are_lamps == 0)]
        lamps = answers[(colours == colour) & (are_lamps > 0)]
        found = ", ".join(f"{np.mean(lamps > np.quantile(others, 1 - share)):.3f} at {share}" for share in (0.01, 0.001))
        print(f"  {name}: {found}; above 0: lamps {np.mean(lamps > 0):.3f}, others {np.mean(others > 0):.4f}", flush=True)


def lessons(model, before, pictures, held_back):
    """Which pictures, what the steady layers see in them, and what was answered before. Each is given three times."""
    while True:
        pool = []
        for _ in range(16):
            chosen = np.random.randint(held_back, len(pictures), 128)
            seen = model.look(spoil(pictures[chosen]))
            with torch.no_grad():
                pool.append((chosen, seen, before.answer(seen)))
        for _ in range(3):
            random.shuffle(pool)
            yield from pool


def teach(minutes, model, data):
    pictures, are_lamps, colours = data
    held_back = len(colours) // 12
    report(model, *(part[:held_back] for part in data))
    names = [
        name
        for name, value in model.weights.items()
        if value.is_floating_point() and value.dim() > 0
        and (name.endswith("_") or (name[0] in "wb" and name[1:].isdigit() and int(name[1:]) >= first_taught))
    ]
    before = copy.deepcopy(model)
    before.teach(names)
    weights = model.teach(names)
    print(f"{len(names)} of {len(model.weights)} weights are taught", flush=True)
    optimizer = torch.optim.Adam(weights, lr=0)
    start, step = time.time(), 0
    for chosen, seen, former in lessons(model, before, pictures, held_back):
        if (passed := (time.time() - start) / (minutes * 60)) >= 1:
            break
        for group in optimizer.param_groups:
            group["lr"] = 4e-4 * min(1, step / 100) * (1 - passed) + 1e-6
        answers = model.answer(seen)
        colour = torch.from_numpy(colours[chosen]).long()
        is_lamp = torch.from_numpy((are_lamps[chosen] > 0).astype(np.float32))
        answer = answers[torch.arange(len(chosen)), colour]
        # A wrong green is worse than a lamp that is missed.
        worth = torch.where((is_lamp == 0) & (colour == green), 4.0, 1.0)
        loss = (functional.binary_cross_entropy_with_logits(answer, is_lamp, reduction="none") * worth).mean()
        # What it knew of red lamps from photographs isn't forgotten.
        loss = loss + 0.1 * functional.smooth_l1_loss(answers[:, 0], former[:, 0])
        optimizer.zero_grad()
        loss.backward()
        optimizer.step()
        step += 1
        if step % 500 == 0:
            print(f"{step} steps, {time.time() - start:.0f} s, loss {loss.item():.3f}", flush=True)
    report(model, *(part[:held_back] for part in data))


if __name__ == "__main__":
    torch.set_num_threads(3)
    np.random.seed(1)
    torch.manual_seed(1)
    minutes, model_file, out, *crops = sys.argv[1:]
    model = OnnxModel(model_file)
    teach(float(minutes), model, read(crops))
    model.save(out)
