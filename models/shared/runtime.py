"""Runs exported models with ONNX Runtime, through its C interface.

The shared library is looked for where ONNXRUNTIME says, then where the system keeps libraries.
"""
import ctypes
import ctypes.util
import os
from ctypes import POINTER, byref, c_char_p, c_float, c_int, c_int64, c_size_t, c_uint32, c_void_p

import numpy as np

# Places of the functions in the runtime's table; the table only ever grows at its end.
TABLE = dict(
    GetErrorMessage=2,
    CreateEnv=3,
    CreateSession=7,
    Run=9,
    CreateSessionOptions=10,
    SetSessionGraphOptimizationLevel=23,
    SetIntraOpNumThreads=24,
    CreateTensorWithDataAsOrtValue=49,
    GetTensorMutableData=51,
    GetDimensionsCount=61,
    GetDimensions=62,
    GetTensorTypeAndShape=65,
    CreateCpuMemoryInfo=69,
    ReleaseStatus=93,
    ReleaseValue=96,
    ReleaseTensorTypeAndShapeInfo=99,
)


class Base(ctypes.Structure):
    _fields_ = [("get_api", ctypes.CFUNCTYPE(c_void_p, c_uint32)), ("version", c_void_p)]


class Runtime:
    """An ONNX model on one core; takes and gives arrays of floats."""

    def __init__(self, model, inputs, outputs):
        self.inputs, self.outputs = inputs, outputs
        name = os.environ.get("ONNXRUNTIME") or ctypes.util.find_library("onnxruntime")
        if not name:
            raise SystemExit("ONNX Runtime not found: set ONNXRUNTIME to the path of libonnxruntime.so")
        library = ctypes.CDLL(name)
        library.OrtGetApiBase.restype = POINTER(Base)
        self.table = ctypes.cast(library.OrtGetApiBase().contents.get_api(11), POINTER(c_void_p))
        environment, options, self.session, self.memory = (c_void_p() for _ in range(4))
        self.call("CreateEnv", c_int(3), c_char_p(b"models"), byref(environment))
        self.call("CreateSessionOptions", byref(options))
        self.call("SetSessionGraphOptimizationLevel", options, c_int(99))
        self.call("SetIntraOpNumThreads", options, c_int(1))
        self.call("CreateSession", environment, c_char_p(os.fsencode(model)), options, byref(self.session))
        self.call("CreateCpuMemoryInfo", c_int(0), c_int(0), byref(self.memory))

    def function(self, name, result=c_void_p):
        return ctypes.CFUNCTYPE(result)(self.table[TABLE[name]])

    def call(self, name, *arguments):
        function = self.function(name)
        function.argtypes = [type(a) if isinstance(a, ctypes._SimpleCData) else c_void_p for a in arguments]
        status = function(*arguments)
        if status:
            message = self.function("GetErrorMessage", c_char_p)
            message.argtypes = [c_void_p]
            raise RuntimeError(message(status).decode())

    def release(self, kind, value):
        function = self.function("Release" + kind, None)
        function.argtypes = [c_void_p]
        function(value)

    def tensor(self, array):
        value, shape = c_void_p(), (c_int64 * array.ndim)(*array.shape)
        self.call(
            "CreateTensorWithDataAsOrtValue",
            self.memory,
            c_void_p(array.ctypes.data),
            c_size_t(array.nbytes),
            ctypes.cast(shape, c_void_p),
            c_size_t(array.ndim),
            c_int(1),
            byref(value),
        )
        return value

    def array(self, value):
        info, count, data = c_void_p(), c_size_t(), POINTER(c_float)()
        self.call("GetTensorTypeAndShape", value, byref(info))
        self.call("GetDimensionsCount", info, byref(count))
        shape = (c_int64 * count.value)()
        self.call("GetDimensions", info, ctypes.cast(shape, c_void_p), count)
        self.call("GetTensorMutableData", value, byref(data))
        self.release("TensorTypeAndShapeInfo", info)
        return np.ctypeslib.as_array(data, tuple(shape)).copy() if all(shape) else np.zeros(tuple(shape), np.float32)

    def __call__(self, *arrays):
        """The outputs for one array per input."""
        arrays = [np.ascontiguousarray(a, np.float32) for a in arrays]  # kept until the run is over
        values = [self.tensor(a) for a in arrays]
        inputs, outputs = (c_void_p * len(values))(*values), (c_void_p * len(self.outputs))()
        names = [ctypes.cast((c_char_p * len(n))(*map(str.encode, n)), c_void_p) for n in (self.inputs, self.outputs)]
        self.call(
            "Run",
            self.session,
            c_void_p(),
            names[0],
            ctypes.cast(inputs, c_void_p),
            c_size_t(len(inputs)),
            names[1],
            c_size_t(len(outputs)),
            ctypes.cast(outputs, c_void_p),
        )
        found = [self.array(c_void_p(output)) for output in outputs]
        for value in (*values, *map(c_void_p, outputs)):
            self.release("Value", value)
        return found
