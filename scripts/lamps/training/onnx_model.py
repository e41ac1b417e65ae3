"""An ONNX model as PyTorch runs and teaches it, for the few operations that the lamp finder's networks have."""

import numpy as np
import onnx
import torch
import torch.nn.functional as functional
from onnx import numpy_helper


least_packed = 30_000


def pack(file):
    """Has a graph's large weights stand in it as whole numbers of 8 bits, each row of them with a scale of its own.
    The small ones, which come first, would lose the most and win the least."""
    names = {tensor.name for tensor in file.graph.initializer}
    large = {tensor.name for tensor in file.graph.initializer if np.prod(tensor.dims) >= least_packed}
    nodes = []
    for node in file.graph.node:
        nodes.append(node)
        name = node.input[0]
        if node.op_type != "Cast" or name not in large or f"{name}_scale" in names:
            continue
        (out,) = node.output
        node.output[0] = f"{out}_whole"
        nodes.append(onnx.helper.make_node("Mul", [f"{out}_whole", f"{name}_scale"], [out]))
        file.graph.initializer.append(numpy_helper.from_array(np.ones((), np.float32), f"{name}_scale"))
    del file.graph.node[:]
    file.graph.node.extend(nodes)


def packed(weight):
    """A convolution's rows are its first axis, a full layer's its last."""
    largest = np.abs(weight).max(axis=(1, 2, 3) if weight.ndim == 4 else 0, keepdims=True)
    scale = np.maximum(largest, 1e-9) / 127
    return np.round(weight / scale).astype(np.int8), scale.astype(np.float32)


class OnnxModel(torch.nn.Module):
    """Its weights are parameters by the names that they have in the file."""

    def __init__(self, file):
        super().__init__()
        self.file = onnx.load(file)
        pack(self.file)
        self.weights = {}
        for tensor in self.file.graph.initializer:
            value = torch.from_numpy(numpy_helper.to_array(tensor).copy())
            self.weights[tensor.name] = value.float() if value.is_floating_point() else value
        self.packed = [name for name in self.weights if f"{name}_scale" in self.weights]
        for name in self.packed:
            self.weights[name] = self.weights[name] * self.weights[f"{name}_scale"]
            self.weights[f"{name}_scale"] = torch.ones(())
        self.nodes = [
            (node.op_type, list(node.input), node.output[0], {a.name: onnx.helper.get_attribute_value(a) for a in node.attribute})
            for node in self.file.graph.node
        ]

    def teach(self, names):
        """Answers the named weights, ready to be changed."""
        for name in names:
            self.weights[name].requires_grad_(True)
        changing = set(names)
        for _, inputs, output, _ in self.nodes:
            if changing.intersection(inputs):
                changing.add(output)
        self.steady = [node for node in self.nodes if node[2] not in changing]
        self.changing = [node for node in self.nodes if node[2] in changing]
        return [self.weights[name] for name in names]

    def look(self, pictures):
        """What the layers that aren't taught make of them, for `answer`: most of the work, and good for several lessons."""
        with torch.no_grad():
            values = self.follow(self.steady, {self.file.graph.input[0].name: pictures})
        return {name: values[name] for _, inputs, *_ in self.changing for name in inputs if name in values and name not in self.weights}

    def answer(self, seen):
        return self.follow(self.changing, seen)[self.file.graph.output[0].name]

    def forward(self, pictures):
        return self.follow(self.nodes, {self.file.graph.input[0].name: pictures})[self.file.graph.output[0].name]

    def follow(self, nodes, given):
        values = {**self.weights, **given}
        for kind, inputs, output, options in nodes:
            values[output] = run(kind, [values[name] for name in inputs if name], options)
        return values

    def save(self, file):
        values = {name: value.detach().numpy() for name, value in self.weights.items()}
        for name in self.packed:
            values[name], values[f"{name}_scale"] = packed(values[name])
        for tensor in self.file.graph.initializer:
            tensor.CopyFrom(numpy_helper.from_array(values[tensor.name], tensor.name))
        onnx.checker.check_model(self.file)
        onnx.save(self.file, file)


def run(kind, inputs, options):
    first = inputs[0]
    if kind == "Cast":
        return first.float()
    if kind in ("Add", "Sum"):
        return sum(inputs[1:], first)
    if kind == "Sub":
        return first - inputs[1]
    if kind == "Mul":
        return first * inputs[1]
    if kind == "Transpose":
        return first.permute(*options["perm"])
    if kind == "Concat":
        return torch.cat(inputs, options["axis"])
    if kind == "Pad":
        _, _, top, left, _, _, bottom, right = inputs[1].tolist()
        return functional.pad(first, (left, right, top, bottom), value=float(inputs[2]) if len(inputs) > 2 else 0.0)
    if kind == "Conv":
        padding = options.get("pads", [0, 0, 0, 0])[:2]
        bias = inputs[2] if len(inputs) > 2 else None
        steps, groups = options.get("strides", [1, 1]), options.get("group", 1)
        return functional.conv2d(first, inputs[1], bias, steps, padding, options.get("dilations", [1, 1]), groups)
    if kind == "MaxPool":
        padding = options.get("pads", [0, 0, 0, 0])[:2]
        return functional.max_pool2d(first, options["kernel_shape"], options.get("strides"), padding)
    if kind == "LeakyRelu":
        return functional.leaky_relu(first, options.get("alpha", 0.01))
    if kind == "Relu":
        return functional.relu(first)
    if kind == "Reshape":
        return first.reshape(len(first), -1)
    if kind == "Gemm":
        return first @ inputs[1] + inputs[2]
    raise ValueError(f"No {kind} here")
