"""Teaches lamps.onnx, the tiny network that drops most candidates, on from where it stands:
teach_lamps.py MINUTES MODEL OUT CROPS…  (MODEL may be "none")"""

import sys
import time

import numpy as np
import onnx
import torch
import torch.nn.functional as functional
from onnx import TensorProto, helper, numpy_helper

from onnx_model import OnnxModel

side, hidden = 40, 24
# From, to, step, edge.
layers = ((3, 12, 2, 1), (12, 24, 2, 1), (24, 40, 2, 1), (40, 48, 1, 0))
# The last layer sees 3 × 3 places.
shapes = [shape for start, end, *_ in layers for shape in ((end, start, 3, 3), (end,))]
shapes += [(48 * 9, hidden), (hidden,), (hidden, 2), (2,)]
names = [f"{kind}{layer}" for layer in range(len(shapes) // 2) for kind in ("weight", "bias")]


def make_model(weights):
    """They stand in it in 16 bits."""
    node = helper.make_node
    nodes = [node("Cast", [name], [f"{name}_32"], to=TensorProto.FLOAT) for name in names]
    nodes.append(node("Transpose", ["pictures"], ["seen0"], perm=[0, 3, 1, 2]))
    for layer, (*_, step, edge) in enumerate(layers):
        inputs = [f"seen{layer}", f"weight{layer}_32", f"bias{layer}_32"]
        nodes.append(node("Conv", inputs, [f"sum{layer}"], kernel_shape=[3, 3], strides=[step] * 2, pads=[edge] * 4))
        nodes.append(node("Relu", [f"sum{layer}"], [f"seen{layer + 1}"]))
    nodes += [
        node("Reshape", ["seen4", "flat"], ["row"]),
        node("Gemm", ["row", "weight4_32", "bias4_32"], ["known"]),
        node("Relu", ["known"], ["sure"]),
        node("Gemm", ["sure", "weight5_32", "bias5_32"], ["lamps"]),
    ]
    constants = [numpy_helper.from_array(weight.astype(np.float16), name) for name, weight in zip(names, weights)]
    constants.append(numpy_helper.from_array(np.int64([0, -1]), "flat"))
    pictures = helper.make_tensor_value_info("pictures", TensorProto.FLOAT, ["count", side, side, 3])
    lamps = helper.make_tensor_value_info("lamps", TensorProto.FLOAT, ["count", 2])
    graph = helper.make_graph(nodes, "lamps", [pictures], [lamps], constants)
    model = helper.make_model(graph, opset_imports=[helper.make_opsetid("", 13)])
    model.ir_version = 8
    return model


def begin(file):
    """A network that hasn't learnt anything yet."""
    inputs = lambda shape: np.prod(shape[1:]) if len(shape) == 4 else shape[0]
    draw = lambda shape: np.random.normal(0, (2 / inputs(shape)) ** 0.5, shape) if len(shape) > 1 else np.zeros(shape)
    onnx.save(make_model([draw(shape) for shape in shapes]), file)


def report(model, pictures, are_lamps, colours):
    with torch.no_grad():
        answers = model(torch.from_numpy(pictures).float() / 255).numpy()[np.arange(len(colours)), colours]
    for colour, name in enumerate(("red", "green")):
        others = answers[(colours == colour) & (are_lamps == 0)]
        lamps = answers[(colours == colour) & (are_lamps > 0)]
        print(f"  {name}: {np.mean(lamps > np.quantile(others, 0.99)):.3f} found where 1 of 100 others is taken for one")


def main(minutes, source, out, *crops):
    torch.manual_seed(1)
    np.random.seed(1)
    if source == "none":
        begin(source := out)
    model = OnnxModel(source)
    data = [np.load(file) for file in crops]
    pictures = np.concatenate([part["X"] for part in data]).reshape(-1, side, side, 3)
    are_lamps, colours = (np.concatenate([part[name] for part in data]) for name in "YC")
    held_back = len(colours) // 12
    check = lambda: report(model, pictures[:held_back], are_lamps[:held_back], colours[:held_back])
    check()
    optimizer = torch.optim.Adam(model.teach(names), lr=0)
    start = time.time()
    while (passed := (time.time() - start) / (float(minutes) * 60)) < 1:
        optimizer.param_groups[0]["lr"] = 1.5e-3 * (1 - passed) + 1e-6
        chosen = np.random.randint(held_back, len(colours), 256)
        light = (0.75 + 0.5 * torch.rand(256, 1, 1, 1)) * (0.94 + 0.12 * torch.rand(256, 1, 1, 3))
        answers = model((torch.from_numpy(pictures[chosen]).float() / 255 * light).clamp(0, 1))
        colour, is_lamp = (torch.from_numpy(part[chosen].astype(np.int64)) for part in (colours, are_lamps))
        # A wrong green is worse than a lamp that is missed.
        worth = torch.where(is_lamp > 0, 1.0, torch.where(colour > 0, 3.0, 1.5))
        answer = answers[torch.arange(256), colour]
        loss = functional.binary_cross_entropy_with_logits(answer, is_lamp.float() * 0.98 + 0.005, worth)
        optimizer.zero_grad()
        loss.backward()
        optimizer.step()
    check()
    onnx.save(make_model([model.weights[name].detach().numpy() for name in names]), out)


if __name__ == "__main__":
    main(*sys.argv[1:])
