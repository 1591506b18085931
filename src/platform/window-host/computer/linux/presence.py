"""What the screen and the desktop's services know of the person and the computer."""

import contextlib
import ctypes
import glob
import os

from computer.linux import bus, wayland_idle
from qt import QtCore
from wire import Refusal

LOGIN = bus.service("org.freedesktop.login1", "org.freedesktop.login1.Manager")
LOGIN_SESSION = LOGIN.with_interface("org.freedesktop.login1.Session")
POWER = bus.service("org.freedesktop.UPower", "org.freedesktop.DBus.Properties")
SAVER = bus.service("org.freedesktop.ScreenSaver")
# These lock the screen by one of their own.
DESKTOPS = "gnome", "cinnamon", "mate", "xfce"
GNOME_IDLE = bus.service("org.gnome.Mutter.IdleMonitor", path="/org/gnome/Mutter/IdleMonitor/Core")

# Much longer than a lock takes, and less than the computer waits at most.
LOCK_MS = 2000


class SaverInfo(ctypes.Structure):
    """As the X screen saver extension fills it in."""

    _fields_ = [
        ("window", ctypes.c_ulong),
        ("state", ctypes.c_int),
        ("kind", ctypes.c_int),
        ("until_saver", ctypes.c_ulong),
        ("idle_ms", ctypes.c_ulong),
        ("event_mask", ctypes.c_ulong),
    ]


def idle():
    """Answers how the milliseconds since the last input are read."""
    if not os.environ.get("WAYLAND_DISPLAY"):
        return idle_on_x11()
    # X sees only its own windows there, so the desktop itself is asked.
    return idle_on_gnome if bus.session.offers(GNOME_IDLE) else wayland_idle.idle()


def idle_on_gnome():
    [idle_ms] = bus.session.call(GNOME_IDLE, "GetIdletime")
    return idle_ms


def idle_on_x11():
    x11, saver = ctypes.CDLL("libX11.so.6"), ctypes.CDLL("libXss.so.1")
    x11.XOpenDisplay.restype = ctypes.c_void_p
    x11.XDefaultRootWindow.restype = ctypes.c_ulong
    x11.XDefaultRootWindow.argtypes = [ctypes.c_void_p]
    query = saver.XScreenSaverQueryInfo
    query.argtypes = [ctypes.c_void_p, ctypes.c_ulong, ctypes.POINTER(SaverInfo)]
    display = x11.XOpenDisplay(None)
    if not display:
        raise OSError("no X display")
    root = x11.XDefaultRootWindow(display)

    def read():
        info = SaverInfo()
        if not query(display, root, ctypes.byref(info)):
            raise OSError("this X display does not tell of the last input")
        return info.idle_ms

    return read


def watch(computer):
    """Answers what ends it."""
    system, session = bus.Bus("SYSTEM"), bus.Bus("SESSION")
    delay = None

    def delay_sleep():
        """What lies open would go to the disk with the whole memory, and be seen at the return."""
        nonlocal delay
        why = "sleep", "Kelvora", "The workspace is being locked", "delay"
        with contextlib.suppress(Refusal):
            [delay] = system.call(LOGIN, "Inhibit", "ssss", *why)

    def sleeps(begins):
        computer.sleeps(begins)
        if not begins:
            delay_sleep()
        elif delay is not None:
            held = delay
            QtCore.QTimer.singleShot(LOCK_MS, lambda: held.close())

    def is_own_session(path):
        """Everybody hears when somebody else locks theirs."""
        try:
            [sessions] = system.call(LOGIN, "ListSessions")
        except Refusal:
            return True
        return all(user == os.getuid() for _, user, _, _, other in sessions if other == path)

    def read_power(*_):
        computer.runs_on_battery(is_on_battery())

    system.listen(LOGIN, PrepareForSleep=sleeps, PrepareForShutdown=computer.ends)
    system.listen(
        LOGIN_SESSION,
        is_meant=is_own_session,
        Lock=lambda: computer.locks(True),
        Unlock=lambda: computer.locks(False),
    )
    system.listen(POWER, PropertiesChanged=read_power)
    for saver in (SAVER, *(bus.service(f"org.{desktop}.ScreenSaver") for desktop in DESKTOPS)):
        session.listen(saver, ActiveChanged=computer.locks)
    delay_sleep()
    read_power()

    def stop():
        system.close()
        session.close()

    return stop


def is_on_battery():
    """True when the computer has a mains supply and none is connected."""
    mains = [
        read_line(os.path.join(supply, "online"))
        for supply in glob.glob("/sys/class/power_supply/*")
        if read_line(os.path.join(supply, "type")) == "Mains"
    ]
    return bool(mains) and "1" not in mains


def read_line(path):
    try:
        with open(path, encoding="ascii") as file:
            return file.read().strip()
    except OSError:
        return ""


def hold(what, program):
    """Keeps the computer awake, or its display too, until what it answers is called."""
    reason = "Work is under way"
    if what == "computer":
        # Lasts as long as the file is open.
        [file] = bus.system.call(LOGIN, "Inhibit", "ssss", "sleep:idle", program, reason, "block")
        return file.close
    [cookie] = bus.session.call(SAVER, "Inhibit", "ss", program, reason)
    return lambda: bus.session.call(SAVER, "UnInhibit", "u", cookie)
