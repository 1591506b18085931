"""What Windows knows of the person and the computer."""

import ctypes
import time
from ctypes import wintypes

WINDOW_PROCEDURE = -4
END_SESSION, POWER, SESSION = 0x0016, 0x0218, 0x02B1
SLEEPS, POWER_CHANGED, WAKES = 0x4, 0xA, 0x12
LOCKED, UNLOCKED = 0x7, 0x8
THIS_SESSION, BY_WINDOW = 0, 0
ON_BATTERY = 0
UNTIL_CHANGED, COMPUTER, DISPLAY = 0x80000000, 0x1, 0x2
# At the session's end a program is ended once it has answered, or has not for 5 seconds.
LAST_SECONDS = 4


class LastInput(ctypes.Structure):
    _fields_ = [("size", ctypes.c_uint32), ("at_ms", ctypes.c_uint32)]


class PowerStatus(ctypes.Structure):
    _fields_ = [
        ("line", ctypes.c_ubyte),
        ("battery", ctypes.c_ubyte),
        ("percent", ctypes.c_ubyte),
        ("saver", ctypes.c_ubyte),
        ("seconds", ctypes.c_uint32),
        ("full_seconds", ctypes.c_uint32),
    ]


def idle():
    """Answers how the milliseconds since the last input are read."""

    def read():
        last = LastInput(ctypes.sizeof(LastInput))
        need(ctypes.windll.user32.GetLastInputInfo(ctypes.byref(last)))
        # Both begin anew after 49 days.
        return (ctypes.windll.kernel32.GetTickCount() - last.at_ms) % 2**32

    return read


def watch(computer):
    """Answers what ends it."""

    def read_power():
        status = PowerStatus()
        if ctypes.windll.kernel32.GetSystemPowerStatus(ctypes.byref(status)):
            computer.runs_on_battery(status.line == ON_BATTERY)

    def hear(message, what):
        if message == SESSION and what in (LOCKED, UNLOCKED):
            computer.locks(what == LOCKED)
        elif message == POWER and what in (SLEEPS, WAKES):
            computer.sleeps(what == SLEEPS)
        elif message == POWER and what == POWER_CHANGED:
            read_power()
        elif message == END_SESSION and what:  # Else it was called off.
            computer.ends(True)
            time.sleep(LAST_SECONDS)

    window, close = open_window(hear)
    sessions = ctypes.windll.wtsapi32
    # Without it, a computer that only dozes says nothing.
    if not ctypes.windll.user32.RegisterSuspendResumeNotification(window, BY_WINDOW):
        computer.hides("all of its sleep", ctypes.WinError())
    if not sessions.WTSRegisterSessionNotification(window, THIS_SESSION):
        computer.hides("when its screen is locked", ctypes.WinError())
    read_power()

    def stop():
        sessions.WTSUnRegisterSessionNotification(window)
        close()

    return stop


def open_window(hear):
    """Never shown, but only windows are told what the computer does."""
    user = ctypes.windll.user32
    types = wintypes.HWND, wintypes.UINT, wintypes.WPARAM, wintypes.LPARAM

    @ctypes.WINFUNCTYPE(wintypes.LPARAM, *types)
    def work(window, message, what, more):
        hear(message, what)
        values = zip(types, (window, message, what, more))
        return user.DefWindowProcW(*(kind(value) for kind, value in values))

    user.DefWindowProcW.restype = wintypes.LPARAM
    user.CreateWindowExW.restype = wintypes.HWND
    user.SetWindowLongPtrW.restype = ctypes.c_void_p
    no_style, no_bounds, nothing = 0, [0] * 4, [None] * 4
    handle = user.CreateWindowExW(0, "Static", None, no_style, *no_bounds, *nothing)
    window = wintypes.HWND(need(handle))
    need(user.SetWindowLongPtrW(window, WINDOW_PROCEDURE, work))

    def close():
        nonlocal work
        user.DestroyWindow(window)
        work = None  # Called until now.

    return window, close


def hold(what, _program):
    """Keeps the computer awake, or its display too, until what it answers is called."""
    set_state = ctypes.windll.kernel32.SetThreadExecutionState
    needs = COMPUTER | DISPLAY if what == "display" else COMPUTER
    need(set_state(UNTIL_CHANGED | needs))
    return lambda: set_state(UNTIL_CHANGED)


def need(answer):
    if not answer:
        raise ctypes.WinError()
    return answer
