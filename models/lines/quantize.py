"""Writes the form of an exported reader that the program runs: convolutions in whole numbers of 8 bits, three times as fast.

    python3 -m lines.quantize line-reader.onnx PACKETS line-reader-8bit.onnx [EARLIER-8bit.onnx]

Takes half a minute and needs no training; a packet or two from lines.draw show how large the values inside get. What is added up
from layer to layer stays in floats, and so do the first layer and the last, where rounding would change letters. Weights use
7 bits only: processors without instructions made for such sums add two products in 16 bits, where 8 would overflow.
Layers that an earlier file has too are rounded as there, so that a reader with new signs reads all else as before.
"""
import copy
import glob
import hashlib
import random
import sys
import tempfile

import numpy as np
import onnx
from onnx import helper, numpy_helper

from lines.train import read
from shared.runtime import Runtime

LINES, SAMPLES = 160, 20000  # looked at; values from each layer of each
LARGEST_WEIGHT, LEVELS = 63, 255


def best_step(values):
    """The distance between two levels that loses least: few values are large, so cutting those off leaves finer levels."""
    values = values[values > 0]
    steps = values.max() / LEVELS * np.linspace(0.3, 1, 29)
    return min(steps, key=lambda s: np.square(values - np.clip(np.round(values / s), 0, LEVELS) * s).mean())


def find_steps(model, names, packets):
    """The step of each named value, as lines of the packets give it."""
    open_model = copy.deepcopy(model)
    open_model.graph.output.extend(helper.make_tensor_value_info(n, onnx.TensorProto.FLOAT, None) for n in names)
    height = model.graph.input[0].type.tensor_type.shape.dim[2].dim_value
    lines = sum((read(name, height) for name in sorted(glob.glob(packets + "/*.npz"))[:4]), [])
    random.Random(0).shuffle(lines)
    rng, seen = np.random.default_rng(0), {name: [] for name in names}
    with tempfile.NamedTemporaryFile(suffix=".onnx") as file:
        onnx.save(open_model, file.name)
        run = Runtime(file.name, ["image"], names)
    for picture, _, _ in lines[:LINES]:
        picture = np.pad(picture, ((0, 0), (0, -picture.shape[1] % 8)), constant_values=255)
        for name, values in zip(names, run(picture[None, None])):
            seen[name] += [rng.choice(values.ravel(), min(values.size, SAMPLES)), values.max(keepdims=True).ravel()]
    return {name: np.float32(best_step(np.concatenate(values))) for name, values in seen.items()}


def quantize(model, packets, earlier=None):
    graph = model.graph
    known = {i.name: numpy_helper.to_array(i) for i in graph.initializer}
    cut = {node.input[0]: node for node in graph.node if node.op_type == "Relu"}
    layers = [node for node in graph.node if node.op_type == "Conv" and node.output[0] in cut][1:]
    steps = find_steps(model, sorted({n for c in layers for n in (c.input[0], cut[c.output[0]].output[0])}), packets)
    for value in onnx.load(earlier).graph.initializer if earlier else ():
        if value.name.removesuffix(".step") in steps:
            steps[value.name.removesuffix(".step")] = numpy_helper.to_array(value)
    nodes, made = [], {"zero": np.uint8(0)}

    def constant(name, value):
        made[name] = value
        return name

    for node in graph.node:
        if node.op_type == "Relu" and any(node.input[0] == layer.output[0] for layer in layers):
            continue  # levels begin at 0
        if node not in layers:
            nodes.append(node)
            continue
        source, (weights, bias), target = node.input[0], map(known.get, node.input[1:]), cut[node.output[0]].output[0]
        scales = (np.abs(weights).max((1, 2, 3)) / LARGEST_WEIGHT).clip(1e-9).astype(np.float32)
        whole = np.round(weights / scales[:, None, None, None]).astype(np.int8)
        step_in, step_out = constant(source + ".step", steps[source]), constant(target + ".step", steps[target])
        name = node.input[1]
        if not any(source + ".in" in made_node.output for made_node in nodes):  # several layers may take the same
            nodes.append(helper.make_node("QuantizeLinear", [source, step_in, "zero"], [source + ".in"]))
        inputs = [source + ".in", step_in, "zero", constant(name + ".whole", whole), constant(name + ".scales", scales)]
        inputs += [constant(name + ".zeros", np.zeros(len(whole), np.int8)), step_out, "zero"]
        inputs += [constant(name + ".bias", np.round(bias / (scales * steps[source])).astype(np.int32))]
        layer = helper.make_node("QLinearConv", inputs, [target + ".out"])
        layer.attribute.extend(node.attribute)
        nodes += [layer, helper.make_node("DequantizeLinear", [target + ".out", step_out, "zero"], [target])]

    used = {name for node in nodes for name in node.input}
    kept = [i for i in graph.initializer if i.name in used]
    for field, values in (
        (graph.node, nodes),
        (graph.initializer, kept + [numpy_helper.from_array(np.asarray(v), n) for n, v in made.items()]),
    ):
        del field[:]
        field.extend(values)


def main():
    source, packets, target, *earlier = sys.argv[1:]
    model = onnx.load(source)
    quantize(model, packets, *earlier)
    # The build compares this with the file beside it.
    model.metadata_props.add(key="made from", value=hashlib.sha256(open(source, "rb").read()).hexdigest())
    onnx.checker.check_model(model)
    onnx.save(model, target)


if __name__ == "__main__":
    main()
