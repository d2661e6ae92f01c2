"""Turns an exported model back into weights that training can go on from.

The export folds every normalisation into its convolution. Here each one is set up anew from what its convolution gives on
some pictures, so that the network answers as before, both in use and in training.
"""
import torch
from onnx import numpy_helper
from torch import nn


@torch.no_grad()
def refill(model, graph, pictures):
    """Fills the convolutions of `model` in the order in which both run them; gives all values of the graph by name."""
    values = {i.name: torch.from_numpy(numpy_helper.to_array(i).copy()) for i in graph.initializer}
    folded = [[values[name] for name in node.input[1:3]] for node in graph.node if node.op_type == "Conv"]
    called = []  # the modules in the order in which they run
    norms = {
        m[0]: m[1]
        for m in model.modules()
        if isinstance(m, nn.Sequential) and len(m) == 3 and isinstance(m[1], nn.BatchNorm2d)
    }
    hooks = [
        m.register_forward_pre_hook(lambda m, _: called.append(m)) for m in model.modules() if isinstance(m, nn.Conv2d)
    ]
    model.eval()(pictures[:1])
    for hook in hooks:
        hook.remove()
    assert len(called) == len(folded)

    def fit(conv, inputs, _):
        """Gives the filters an ordinary size and the normalisation what undoes it."""
        weight, bias = targets[conv]
        size = (1 / (3 * weight[0].numel()) + 0.06**2) ** 0.5
        scale = size / weight.flatten(1).pow(2).mean(1).sqrt().clamp(min=1e-8)
        conv.weight.copy_(weight * scale[:, None, None, None])
        out, norm = (
            nn.functional.conv2d(inputs[0], conv.weight, None, conv.stride, conv.padding, conv.dilation),
            norms[conv],
        )
        norm.running_mean.copy_(out.mean((0, 2, 3)))
        norm.running_var.copy_(out.var((0, 2, 3)))
        norm.weight.copy_((norm.running_var + norm.eps).sqrt() / scale)
        norm.bias.copy_(bias + norm.running_mean / scale)
        return out

    targets, hooks = {}, []
    for conv, (weight, bias) in zip(called, folded):
        assert conv.weight.shape == weight.shape
        if conv in norms:
            targets[conv] = weight, bias
            hooks.append(conv.register_forward_hook(fit))
        else:
            conv.weight.copy_(weight)
            conv.bias.copy_(bias)
    model(pictures)
    for hook in hooks:
        hook.remove()
    return values
