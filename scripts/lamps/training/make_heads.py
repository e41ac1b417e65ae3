"""Makes a network for heads that hasn't learnt anything of lamps yet: make_heads.py OUT

Its first half is that of the detector which the local cloud service sees with, up to a sixteenth of the picture."""

import pathlib
import sys

import numpy as np
import onnx
from onnx import TensorProto, helper, numpy_helper

from onnx_model import OnnxModel

side = 96
cells = (side // 16) ** 2
channels, middle, hidden = 256, (32, 32, 48), 32
seam = "t171"
detector = pathlib.Path(__file__).parents[3] / "cloud/eye/nanodet-g.onnx"


def half_of(graph):
    """The nodes that lead to the seam, and their weights."""
    needed, nodes = {seam}, []
    for node in reversed(graph.node):
        if needed.intersection(node.output):
            nodes.insert(0, node)
            needed.update(node.input)
    weights = {tensor.name: tensor for tensor in graph.initializer if tensor.name in needed}
    # It knows blue, green and red, and is given red, green and blue.
    conv = next(node for node in nodes if node.op_type == "Conv")
    cast = next((node for node in nodes if node.output[0] == conv.input[1]), None)
    first = weights[cast.input[0] if cast else conv.input[1]]
    first.CopyFrom(numpy_helper.from_array(np.ascontiguousarray(numpy_helper.to_array(first)[:, ::-1]), first.name))
    return nodes, list(weights.values())


def head(place, middle_size, random):
    """One of several whose sum is the answer."""
    name = lambda part: f"{part}{place}_"
    weights = []

    def add(part, shape, inputs, kind=np.float16):
        value = random.normal(0, (2 / inputs) ** 0.5, shape) if inputs else np.zeros(shape)
        weights.append(numpy_helper.from_array(value.astype(kind), name(part)))

    add("wa", (middle_size, channels, 1, 1), channels)
    add("ba", (middle_size,), 0, np.float32)
    add("wb", (middle_size * cells, hidden), middle_size * cells)
    add("bb", (hidden,), 0, np.float32)
    add("wc", (hidden, 2), hidden * len(middle) ** 2, np.float32)
    add("bc", (2,), 0, np.float32)
    node = lambda kind, inputs, output, **options: helper.make_node(kind, inputs, [name(output)], **options)
    return weights, [
        node("Cast", [name("wa")], "wa32", to=TensorProto.FLOAT),
        node("Cast", [name("wb")], "wb32", to=TensorProto.FLOAT),
        node("Conv", [seam, name("wa32"), name("ba")], "seen", kernel_shape=[1, 1]),
        node("Relu", [name("seen")], "lit"),
        node("Reshape", [name("lit"), "flat"], "row"),
        node("Gemm", [name("row"), name("wb32"), name("bb")], "known"),
        node("Relu", [name("known")], "sure"),
        node("Gemm", [name("sure"), name("wc"), name("bc")], "answer"),
    ]


def main(out):
    source = onnx.load(detector)
    nodes, weights = half_of(source.graph)
    constants = {
        "means": np.float32([123.675, 116.28, 103.53]) / 255,
        "scales": 255 / np.float32([58.395, 57.12, 57.375]),
        "flat": np.int64([0, -1]),
    }
    weights += [numpy_helper.from_array(value, name) for name, value in constants.items()]
    before = [
        helper.make_node("Sub", ["pictures", "means"], ["centred"]),
        helper.make_node("Mul", ["centred", "scales"], ["even"]),
        helper.make_node("Transpose", ["even"], ["images"], perm=[0, 3, 1, 2]),
    ]
    random, after = np.random.default_rng(1), []
    for place, size in enumerate(middle):
        more_weights, more_nodes = head(place, size, random)
        weights += more_weights
        after += more_nodes
    after.append(helper.make_node("Sum", [f"answer{place}_" for place in range(len(middle))], ["lamps"]))
    pictures = helper.make_tensor_value_info("pictures", TensorProto.FLOAT, ["count", side, side, 3])
    lamps = helper.make_tensor_value_info("lamps", TensorProto.FLOAT, ["count", 2])
    graph = helper.make_graph(before + nodes + after, "signal-heads", [pictures], [lamps], weights)
    model = helper.make_model(graph, opset_imports=source.opset_import)
    model.ir_version = 8
    onnx.save(model, out)
    # Each weight in 8 bits.
    OnnxModel(out).save(out)


if __name__ == "__main__":
    main(sys.argv[1])
