"""Whether the person is there and what the computer is about to do."""

import ctypes
import glob
import os

import bus
from qt import QtCore
from wire import Refusal, operation, tell

LOGIN = bus.service("org.freedesktop.login1", "org.freedesktop.login1.Manager")
LOGIN_SESSION = LOGIN.with_interface("org.freedesktop.login1.Session")
SAVER = bus.service("org.freedesktop.ScreenSaver")
GNOME_SAVER = bus.service("org.gnome.ScreenSaver")
POWER = bus.service("org.freedesktop.UPower", "org.freedesktop.DBus.Properties")
IDLE = bus.service("org.gnome.Mutter.IdleMonitor", path="/org/gnome/Mutter/IdleMonitor/Core")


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


def idle_on_x11():
    """Answers how the milliseconds since the last input are read."""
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
        query(display, root, ctypes.byref(info))
        return info.idle_ms

    return read


def idle_on_wayland():
    """X sees only its own windows there, so the desktop itself is asked."""

    def read():
        [idle_ms] = bus.session.call(IDLE, "GetIdletime")
        return idle_ms

    return read


class LastInput(QtCore.QObject):
    """Tells each second in which the person did something."""

    def __init__(self, parent):
        super().__init__(parent)
        self.read = idle_on_wayland() if os.environ.get("WAYLAND_DISPLAY") else idle_on_x11()
        self.idle_ms = None
        self.look()
        self.timer = QtCore.QTimer(self, interval=1000)
        self.timer.timeout.connect(self.look)
        self.timer.start()

    def look(self):
        idle_ms = self.read()
        if self.idle_ms is None or idle_ms < self.idle_ms:
            tell("presence.input", idleSeconds=idle_ms / 1000)
        self.idle_ms = idle_ms


class PowerNews:
    """Passes on what the login and power services announce."""

    def __init__(self):
        self.on_battery = False
        self.system, self.session = bus.Bus("SYSTEM"), bus.Bus("SESSION")
        self.system.listen(LOGIN, PrepareForSleep=self.sleep, PrepareForShutdown=self.shutdown)
        self.system.listen(LOGIN_SESSION, Lock=self.lock, Unlock=self.unlock)
        self.system.listen(POWER, PropertiesChanged=lambda *_: self.read_power())
        for saver in (SAVER, GNOME_SAVER):
            self.session.listen(saver, ActiveChanged=self.saver_changed)
        self.read_power()

    def end(self):
        self.system.close()
        self.session.close()

    def sleep(self, begins):
        tell("presence.power", what="suspend" if begins else "resume")

    def shutdown(self, begins):
        if begins:
            tell("presence.power", what="shutdown")

    def lock(self):
        self.saver_changed(True)

    def unlock(self):
        self.saver_changed(False)

    def saver_changed(self, locked):
        # Told as often as it comes: some lockers never announce that the screen was unlocked.
        tell("presence.power", what="lock-screen" if locked else "unlock-screen")

    def read_power(self):
        on_battery = is_on_battery()
        if on_battery != self.on_battery:
            self.on_battery = on_battery
            tell("presence.power", what="on-battery" if on_battery else "on-mains")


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


class Awake:
    """The one hold that keeps the computer from sleeping."""

    release = None


class Listener(QtCore.QThread):
    """Apart from the windows, which a page may hold up just when the computer locks."""

    def run(self):
        news = PowerNews()
        self.exec()
        news.end()


listener = Listener()


def begin(application):
    """Where a service is missing, its news never come."""
    try:
        LastInput(application)
    except (OSError, Refusal):
        pass
    listener.start()


def end():
    listener.quit()
    listener.wait()


@operation("presence.keep-awake")
def keep_awake(what):
    # Forgotten first: a hold that ended with its service would stand in the way of every later one.
    release, Awake.release = Awake.release, None
    if release is not None:
        release()
    if what == "computer":
        Awake.release = hold_computer()
    elif what == "display":
        Awake.release = hold_display()


def hold_computer():
    """The hold lasts as long as the answered file is open."""
    [hold] = bus.system.call(LOGIN, "Inhibit", "ssss", "sleep:idle", *reason(), "block")
    return hold.close


def hold_display():
    [cookie] = bus.session.call(SAVER, "Inhibit", "ss", *reason())
    return lambda: bus.session.call(SAVER, "UnInhibit", "u", cookie)


def reason():
    return QtCore.QCoreApplication.applicationName(), "Work is under way"
