"""How macOS itself is spoken to; without Qt, so that any process can."""

import ctypes


def tell_application(message, value=None):
    return send(send(class_named(b"NSApplication"), b"sharedApplication"), message, value)


def send(receiver, message, *values, answer=ctypes.c_void_p):
    """`[receiver message: value]`"""
    types = [ctypes.c_void_p] * (2 + len(values))
    call = ctypes.CFUNCTYPE(answer, *types)(("objc_msgSend", objc()))
    return call(receiver, objc().sel_registerName(message), *values)


def text(words):
    return send(class_named(b"NSString"), b"stringWithUTF8String:", words.encode())


def class_named(name):
    """None where this macOS has none, or its framework was not opened."""
    return objc().objc_getClass(name)


def framework(name):
    return ctypes.CDLL(f"/System/Library/Frameworks/{name}.framework/{name}")


def objc():
    library = ctypes.CDLL("/usr/lib/libobjc.A.dylib")
    library.objc_getClass.restype = library.sel_registerName.restype = ctypes.c_void_p
    return library
