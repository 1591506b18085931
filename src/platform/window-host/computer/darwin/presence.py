"""What macOS knows of the person and the computer."""

import ctypes

from computer.darwin.cocoa import class_named, framework, objc, send, text
from qt import QtCore

POINTER = ctypes.c_void_p
THIS_SESSION, ANY_INPUT = 0, 0xFFFFFFFF
# Others wait until the program is in front again.
AT_ONCE = 4
POWER_MS = 10_000
ON_MAINS = -2
ON = 255


def idle():
    """Answers how the milliseconds since the last input are read."""
    read = framework("ApplicationServices").CGEventSourceSecondsSinceLastEventType
    read.argtypes, read.restype = (ctypes.c_int32, ctypes.c_uint32), ctypes.c_double
    return lambda: read(THIS_SESSION, ANY_INPUT) * 1000


def watch(computer):
    """Answers what ends it."""
    workspace = send(send(class_named(b"NSWorkspace"), b"sharedWorkspace"), b"notificationCenter")
    everywhere = send(class_named(b"NSDistributedNotificationCenter"), b"defaultCenter")
    notices = {
        "NSWorkspaceWillSleepNotification": lambda: computer.sleeps(True),
        "NSWorkspaceDidWakeNotification": lambda: computer.sleeps(False),
        "NSWorkspaceWillPowerOffNotification": lambda: computer.ends(True),
        # Somebody else goes on at the computer, and comes to an end.
        "NSWorkspaceSessionDidResignActiveNotification": lambda: computer.locks(True),
        "NSWorkspaceSessionDidBecomeActiveNotification": lambda: computer.locks(False),
        "com.apple.screenIsLocked": lambda: computer.locks(True),
        "com.apple.screenIsUnlocked": lambda: computer.locks(False),
    }

    @ctypes.CFUNCTYPE(None, POINTER, POINTER, POINTER)
    def hear(_listener, _message, notice):
        name = send(send(notice, b"name"), b"UTF8String", answer=ctypes.c_char_p)
        notices[name.decode()]()

    listener, selector = listener_of(hear)
    for name in notices:
        if name.startswith("NS"):
            add = b"addObserver:selector:name:object:"
            send(workspace, add, listener, selector, text(name), None)
        else:
            add = b"addObserver:selector:name:object:suspensionBehavior:"
            send(everywhere, add, listener, selector, text(name), None, AT_ONCE)

    left = framework("IOKit").IOPSGetTimeRemainingEstimate
    left.restype = ctypes.c_double
    timer = QtCore.QTimer(interval=POWER_MS)
    timer.timeout.connect(lambda: computer.runs_on_battery(left() != ON_MAINS))
    timer.start()

    def stop():
        nonlocal hear
        timer.stop()
        for center in (workspace, everywhere):
            send(center, b"removeObserver:", listener)
        hear = None  # Called until now.

    return stop


def listener_of(hear):
    """An object that calls a function, and the name of the message that it does so for."""
    library = objc()
    library.objc_allocateClassPair.restype = POINTER
    parent, selector = POINTER(class_named(b"NSObject")), library.sel_registerName(b"hear:")
    made = POINTER(library.objc_allocateClassPair(parent, b"KelvoraListener", ctypes.c_size_t(0)))
    library.class_addMethod(made, POINTER(selector), hear, b"v@:@")
    library.objc_registerClassPair(made)
    return send(send(made, b"alloc"), b"init"), selector


def hold(what, program):
    """Keeps the computer awake, or its display too, until what it answers is called."""
    power, number = framework("IOKit"), ctypes.c_uint32()
    wanted = f"PreventUserIdle{'Display' if what == 'display' else 'System'}Sleep"
    words = POINTER(text(wanted)), ON, POINTER(text(program))
    error = power.IOPMAssertionCreateWithName(*words, ctypes.byref(number))
    if error:
        raise OSError(error, "macOS does not stay awake")
    return lambda: power.IOPMAssertionRelease(number)
