"""Whether macOS lets the program hear and see: there the person says it for each program."""

import ctypes
import sys

from cocoa import objc, send
from qt import QtCore
from wire import Later, Refusal, operation

FRAMEWORKS = "/System/Library/Frameworks/{0}.framework/{0}"
MEDIA = {"microphone": b"soun", "camera": b"vide"}
STATUSES = ("not-determined", "restricted", "denied", "granted")
LOOK_AGAIN_MS = 300


@operation("device.access")
def access(kind):
    if sys.platform != "darwin":
        raise Refusal("unsupported")
    if kind == "screen":
        may_see = ctypes.CDLL(FRAMEWORKS.format("CoreGraphics")).CGPreflightScreenCaptureAccess
        may_see.restype = ctypes.c_bool
        return "granted" if may_see() else "denied"
    status = send(devices(), b"authorizationStatusForMediaType:", media(kind), ctypes.c_long)
    return STATUSES[status]


@operation("device.ask")
def ask_person(kind):
    if access(kind) == "not-determined":
        pointer = ctypes.c_void_p
        call = ctypes.CFUNCTYPE(None, *[pointer] * 4)(("objc_msgSend", objc()))
        message = objc().sel_registerName(b"requestAccessForMediaType:completionHandler:")
        call(devices(), message, media(kind), ctypes.addressof(nothing_to_do()))
    later = Later()

    def look():
        status = access(kind)
        if status == "not-determined":
            QtCore.QTimer.singleShot(LOOK_AGAIN_MS, look)
        else:
            later.answer(status == "granted")

    look()
    return later


def devices():
    ctypes.CDLL(FRAMEWORKS.format("AVFoundation"))
    return objc().objc_getClass(b"AVCaptureDevice")


def media(kind):
    return send(objc().objc_getClass(b"NSString"), b"stringWithUTF8String:", MEDIA[kind])


class Block(ctypes.Structure):
    """A function as Objective-C is handed one."""

    _fields_ = [
        ("kind", ctypes.c_void_p),
        ("flags", ctypes.c_int),
        ("reserved", ctypes.c_int),
        ("run", ctypes.c_void_p),
        ("description", ctypes.c_void_p),
    ]


kept = []


def nothing_to_do():
    """The answer comes in a thread that must not write to the main side, so it is looked up instead."""
    if not kept:
        run = ctypes.CFUNCTYPE(None, ctypes.c_void_p, ctypes.c_bool)(lambda _block, _granted: None)
        description = (ctypes.c_ulong * 2)(0, ctypes.sizeof(Block))
        lasts_forever = 1 << 28
        kind = ctypes.addressof(ctypes.c_void_p.in_dll(objc(), "_NSConcreteGlobalBlock"))
        address = ctypes.cast(run, ctypes.c_void_p)
        block = Block(kind, lasts_forever, 0, address, ctypes.addressof(description))
        kept.extend((block, run, description))
    return kept[0]
