"""What the person lets the program hear and see on macOS, where they say it for each program."""

import ctypes

from computer.darwin.cocoa import class_named, framework, send, text
from qt import QtCore
from wire import Later

MEDIA = {"microphone": "soun", "camera": "vide"}
STATUSES = ("not-determined", "restricted", "denied", "granted")
LOOK_AGAIN_MS = 300


def access(kind):
    if kind == "screen":
        return "granted" if screen("CGPreflightScreenCaptureAccess") else "denied"
    media, asked = text(MEDIA[kind]), b"authorizationStatusForMediaType:"
    return STATUSES[send(devices(), asked, media, answer=ctypes.c_long)]


def ask_person(kind):
    if kind == "screen":
        # Only who has asked stands in the system's list of programs that may.
        return screen("CGRequestScreenCaptureAccess")
    if access(kind) == "not-determined":
        asked = b"requestAccessForMediaType:completionHandler:"
        send(devices(), asked, text(MEDIA[kind]), ctypes.addressof(nothing_to_do()), answer=None)
    later = Later()

    def look():
        status = access(kind)
        if status == "not-determined":
            QtCore.QTimer.singleShot(LOOK_AGAIN_MS, look)
        else:
            later.answer(status == "granted")

    look()
    return later


def screen(question):
    ask = getattr(framework("CoreGraphics"), question)
    ask.restype = ctypes.c_bool
    return ask()


def devices():
    framework("AVFoundation")
    return class_named(b"AVCaptureDevice")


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
        system = ctypes.CDLL("/usr/lib/libSystem.B.dylib")
        kind = ctypes.addressof(ctypes.c_void_p.in_dll(system, "_NSConcreteGlobalBlock"))
        address = ctypes.cast(run, ctypes.c_void_p)
        block = Block(kind, lasts_forever, 0, address, ctypes.addressof(description))
        kept.extend((block, run, description))
    return kept[0]
