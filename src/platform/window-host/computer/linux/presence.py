"""What the screen and the desktop's services know of the person and the computer."""

import contextlib
import ctypes
import glob
import os
import time

from computer.linux import bus, wayland_idle
from qt import QtCore
from wire import Refusal, tell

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
    return idle_on_gnome() if bus.session.offers(GNOME_IDLE) else wayland_idle.idle()


def idle_on_gnome():
    """What the desktop said last counts while it takes its time."""
    is_asked = False
    last_input = None

    def hear(reply):
        nonlocal is_asked, last_input
        is_asked = False
        if reply is not None:
            last_input = time.monotonic() * 1000 - reply[0]

    def read():
        nonlocal is_asked
        if not is_asked:
            is_asked = True
            bus.session.begin(GNOME_IDLE, "GetIdletime", ended=hear)
        return time.monotonic() * 1000 - last_input

    # No window is there yet.
    hear(bus.session.call(GNOME_IDLE, "GetIdletime"))
    return read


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
        held = Hold(lambda file: file.close())
        wanted = "sleep:idle", program, reason, "block"
        bus.system.begin(LOGIN, "Inhibit", "ssss", *wanted, ended=held.begin)
    else:
        held = Hold(lambda cookie: bus.session.begin(SAVER, "UnInhibit", "u", cookie))
        bus.session.begin(SAVER, "Inhibit", "ss", program, reason, ended=held.begin)
    return held.end


class Hold:
    """Whoever lets it go does not wait until it has begun."""

    def __init__(self, let_go):
        self.let_go = let_go
        self.given = None
        self.is_over = False

    def begin(self, reply):
        if reply is None:
            tell("fault", text="nothing keeps the computer awake: its service did not agree")
            return
        [self.given] = reply
        if self.is_over:
            self.let_go(self.given)

    def end(self):
        self.is_over = True
        if self.given is not None:
            self.let_go(self.given)
