"""How macOS itself is spoken to; without Qt, so that any process can."""

import ctypes


def tell_application(message, value=None):
    application = send(objc().objc_getClass(b"NSApplication"), b"sharedApplication")
    return send(application, message, value)


def send(receiver, message, *values, answer=ctypes.c_void_p):
    """`[receiver message: value]`"""
    types = [ctypes.c_void_p] * (2 + len(values))
    call = ctypes.CFUNCTYPE(answer, *types)(("objc_msgSend", objc()))
    return call(receiver, objc().sel_registerName(message), *values)


def text(words):
    return send(objc().objc_getClass(b"NSString"), b"stringWithUTF8String:", words.encode())


def objc():
    library = ctypes.CDLL("/usr/lib/libobjc.dylib")
    library.objc_getClass.restype = library.sel_registerName.restype = ctypes.c_void_p
    return library
