"""What macOS does with the program as a whole, for which Qt has no words."""

import ctypes
import sys

from wire import operation

ROLES = {
    "hide": b"hide:",
    "hide-others": b"hideOtherApplications:",
    "show-all": b"unhideAllApplications:",
    "front": b"arrangeInFront:",
}


@operation("app.activate")
def activate():
    if sys.platform == "darwin":
        tell_application(b"unhide:")
        tell_application(b"activateIgnoringOtherApps:", True)


def tell_application(message, value=None):
    """`[NSApp message: value]`"""
    objc = ctypes.CDLL("/usr/lib/libobjc.dylib")
    pointer = ctypes.c_void_p
    objc.objc_getClass.restype = objc.sel_registerName.restype = pointer
    send = ctypes.CFUNCTYPE(pointer, pointer, pointer, pointer)(("objc_msgSend", objc))
    name = objc.objc_getClass(b"NSApplication")
    application = send(name, objc.sel_registerName(b"sharedApplication"), None)
    send(application, objc.sel_registerName(message), value)
